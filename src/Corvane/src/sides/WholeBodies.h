#pragma once

#include "Corvane/src/sides/ResultsOfBodies.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"

namespace yol {

// A solver that runs on many processors writes a zone for each of them, and meshes are made in blocks. Where these are
// pieces of one body, what follows from the cells around a place is worked out in the whole body: so it doesn't depend
// on where the cuts lie.
class WholeBodies {
  public:
    // Those of which some meshes are pieces, for a variable of the file. Solvers cut along the sides of cells. Flows
    // that meet in smooth joints are blocks that somebody has made: these are joined, too, once `turning` tells between
    // which of them the slopes turn, as a filter or a heater begins there. Null where the results can't show whole
    // bodies. The last ones are kept while these meshes stay as they are.
    static std::shared_ptr<WholeBodies> find(const std::vector<DomainGeometry*>& meshes, TROVDIImp& results,
                                             const std::string& variable,
                                             const std::optional<SharedNodes::Apart>& turning = {});
    bool empty() const { return bodies_.empty(); }
    bool haveSmoothJoints() const { return haveSmoothJoints_; }
    // Of pairs of those that are shown, all pairs of their pieces.
    SharedNodes::Apart listPieces(const SharedNodes::Apart& wholes) const;

    // What each mesh is a piece of.
    struct Part {
        size_t whole;                    // a position among the meshes that are shown
        const WholeBody* body = nullptr; // null for a mesh that is whole itself
        const WholeBody::Piece* piece = nullptr;
    };
    const std::vector<Part>& getParts() const { return parts_; }

    // While one lives, the store and the results of the case have the bodies in place of their pieces.
    class Shown {
      public:
        Shown(std::shared_ptr<WholeBodies> bodies, TROVDIImp& results);
        ~Shown();
        Shown(const Shown&) = delete;
        Shown& operator=(const Shown&) = delete;

        const std::vector<DomainGeometry*>& getMeshes() const { return bodies_->shown_; }
        TROVDIImp& getResults() { return results_; }

      private:
        std::shared_ptr<WholeBodies> bodies_;
        ResultsOfBodies results_;
        OpenCases::Replaced replaced_;
        std::map<std::string, DataStorage::OfDomain> others_;
    };

  private:
    std::vector<std::shared_ptr<WholeBody>> bodies_;
    std::vector<Part> parts_;
    std::vector<DomainGeometry*> shown_;
    bool haveSmoothJoints_ = false;
};

} // namespace yol
