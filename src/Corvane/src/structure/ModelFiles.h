#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Utilities/XMLElement.h"

#include <array>
#include <string>
#include <vector>

namespace yol {

// A surface of the structural solver's model, or the nodes of a body.
struct StructuralModel {
    struct Faces {
        std::vector<int> vertices;
        std::vector<int> elementNumbers;
    };
    std::string elementType;      // "152" or "154" for surfaces
    std::string keyOption;        // empty when the file sets none
    TripletYOLVector vertices;    // in the order in which elements first use them
    std::vector<int> nodeNumbers; // of the vertices
    Faces triangles, quadrilaterals;
};

bool isSurfaceElementType(const std::string& type);

// Reads a .cdb text archive or an XML model file whose lengths are in these units. Midside nodes become vertices
// without faces. Throws data::invalid with the file's name for what is damaged or holds no model.
StructuralModel readVorynFile(const std::string& file, const std::string& units, bool useMidSideNodes);

// The way to an element of an XML model file, from below the steps that all have in common.
XMLElement::Path inModelFile(XMLElement::Path steps);

} // namespace yol
