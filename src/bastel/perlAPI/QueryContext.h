#pragma once

#include "bastel/perlAPI/DefinitionFile.h"
#include "io/IifHandle.h"
#include "yol/Exception/Exceptions.h"

namespace bastel {

// Why a query has no answer.
class QueryError : public yol::Error {
  public:
    enum Code {
        noSuchObject = 3,  // no domain, boundary, subdomain or interface has the name
        unknownRegion = 4, // the item at the position isn't a region
        noLocations = 5,   // the file has no assemblies, and so no atlas for locations
    };
    QueryError(Code code, const std::string& message, int position = 0,
               const yol::CodePlace& place = yol::CodePlace::current())
        : Error(message, place), code_(code), position_(position) {}

    Code code() const { return code_; }
    int position() const { return position_; } // in the list of a location, from 0

  private:
    Code code_;
    int position_;
};

// Answers where the objects of a solver's file lie.
//
//     const QueryContext context("case.def");
//     context.getPhysicsWhereInformation("Inlet"); // boundary 1, in zone 1
//     context.resolveLocation("casing, hub");      // primitives, numbered from 0 through all regions
//
// The file stays open, and locked for reading, as long as the context lives.
class QueryContext {
  public:
    explicit QueryContext(const std::string& fileName);
    explicit QueryContext(solverfile::IifHandle& file); // remains the caller's, who may close it
    static QueryContext initialiseFromPrimaryFile();    // the files that the requests of io/Request.h hold open
    static QueryContext initialiseFromSecondaryFile();

    int getNumberOfPrimitives() const;

    // Region names, separated by commas, perhaps with "location =" in front. Those of a single name come in the order
    // in which the name is made of them, those of several in the order of the regions' names, none twice.
    std::vector<int> resolveLocation(std::string_view text) const;

    enum class Side { whole, one, two }; // of domain interfaces; other objects are always taken as a whole
    std::vector<int> getPhysicsPrimitives(std::string_view name, Side side = Side::whole) const;

    struct WhereInformation {
        std::string type; // "BCP", "VP", "ZN" or "ZIF"
        int index;        // the solver's number of the object
        int zones[2];     // the second one of interfaces between two zones only, else 0
    };
    WhereInformation getPhysicsWhereInformation(std::string_view name) const;

    std::vector<std::string> getPhysicsNames(PhysicsObject::Type type) const; // alphabetically
    std::vector<std::string> getCompositeNames() const { return contents_->atlas.compositeNames().names(); }
    const DefinitionFile& contents() const { return *contents_; }

  private:
    std::unique_ptr<solverfile::IifHandle> file_; // none when the file is the caller's
    std::unique_ptr<const DefinitionFile> contents_;
    std::map<std::string, const PrimitiveRegion*, std::less<>> regions_;

    void indexRegions();
    const PhysicsObject& findPhysics(std::string_view name) const;
    std::vector<std::string> regionsOf(const std::string& name, int position) const;
};

} // namespace bastel
