#pragma once

#include "Corvane/src/turbo/BlockJoints.h"
#include "Corvane/src/turbo/ComponentSettings.h"

#include <map>
#include <set>

namespace yol {

class CTransformImp_XYZ2ART;

// Some results hold a blade row in many blocks, each a domain of its own: side by side, behind each other or from hub
// to shroud. They make up one component, with the walls of all of them. Everywhere else a domain is a row by itself,
// and so is one that the user leaves out. What the flow reaches through holes and gaps alone belongs to no row.
class BladeRows {
  public:
    using Names = std::vector<std::string>;

    // Of the domains of a case that are there. The metal is that of the whole case, the axis that of any domain.
    BladeRows(const std::vector<const ZAQObject*>& domains, std::set<std::string> metal,
              const CTransformImp_XYZ2ART& axis);
    // Again, when other walls of these domains are known.
    void arrange(const std::vector<const ZAQObject*>& domains, const CTransformImp_XYZ2ART& axis);
    // Are they still right for this domain?
    bool know(const ZAQObject& domain) const;

    // The paths of all domains in its row, itself among them.
    Names getBlocks(const std::string& domain) const;
    // Does any of them have walls of this kind, such as "Hub"?
    bool has(const std::string& domain, const std::string& kind) const;
    bool isMetal(const std::string& domain) const { return metal_.contains(domain); }
    // Cooling air, plenums and wells open into the flow path, and it has its inlet and outlet elsewhere.
    bool isBesideFlow(const std::string& domain) const;
    // Is it worth looking for hub, shroud and blades? Not there, nor in metal, nor where the user wants no component.
    bool mayHaveWalls(const std::string& domain) const;
    const std::vector<BlockJoints::Ends>& getEndsOfOpenings() const { return endsOfOpenings_; } // in all walls
    // Ducts and volutes have no hub or no shroud. They are no rows. Of metal, only the user can tell which walls these
    // are.
    bool isOutside(const std::string& domain) const;
    // All that the coordinates of several blocks are made from, but for the axis.
    std::string describe(const std::string& domain) const;

  private:
    struct Row {
        Names blocks;
        std::string description;
        std::set<std::string> kinds;     // of its walls
        std::set<std::string> ends;      // "Inlet" and "Outlet", if the flow comes from elsewhere or goes there
        std::set<std::string> outerEnds; // those of them that are no joints
        bool isBesideFlow = false, isLeftOut = false;

        bool isBetweenWalls() const { return kinds.contains("Hub") && kinds.contains("Shroud"); }
    };
    using PathPairs = std::set<std::pair<std::string, std::string>>;

    void findJoints(const std::vector<const ZAQObject*>& domains, const CTransformImp_XYZ2ART& axis);
    void findSlidingJoints(TROVDIImp& results);
    bool match(const std::string& one, const std::string& other) const; // do their meshes, where they touch?
    bool leadsOn(const std::string& joint, const std::string& domain) const;
    void markWhatIsBesideFlow(const PathPairs& neighbours);
    void markWhatSlidesBesideFlow(const std::vector<size_t>& networks);

    PathPairs cuts_;          // through what moves alike
    PathPairs planes_;        // through which the flow goes from one row to another that turns
    PathPairs openings_;      // in walls
    PathPairs slidingJoints_; // that the file names, where no meshes match
    std::vector<BlockJoints::Ends> endsOfOpenings_;
    std::vector<Row> rows_;
    std::map<std::string, size_t> rowOf_;
    std::map<std::string, std::string> settings_;
    std::set<std::string> metal_;
};

} // namespace yol
