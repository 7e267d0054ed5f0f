#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

namespace yol {

// The vertices of a domain as they stand at a timestep, in base units.
std::vector<float> readVertices(const OpenCase&, const OpenCase::DomainPlace&, int timestep);

// The whole mesh of a domain. Proves that every vertex, element and face number in it is in range: who takes the record
// can index with them.
trovdi::DIDomainGeometry readMesh(const OpenCase&, const OpenCase::DomainPlace&, int timestep);

// Do two files hold the same domains and regions, made of the same elements? Their vertices may lie elsewhere.
bool haveSameElements(const trovfile::File&, const trovfile::File&);

// How many vertices each face of a face set (from 1) has.
std::vector<size_t> readFaceSizes(const OpenCase&, const OpenCase::DomainPlace&, int faceSet);

// Does a face set belong to an element of one of these sets?
bool touchesElementSets(const OpenCase&, const OpenCase::DomainPlace&, int faceSet, const std::set<int>& elementSets);

// The vertices of a domain that have hybrid values, from 0.
std::vector<int> readHybridVertices(const OpenCase&, const OpenCase::DomainPlace&);

// Vertices that several domains share: rows of one vertex (from 1, or 0) for each domain, in the byte order of the
// domains' solver names.
std::vector<int> readSharedVertices(const OpenCase&);

} // namespace yol
