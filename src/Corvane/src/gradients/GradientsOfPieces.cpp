/*
 * Lets gradients be worked out for whole bodies whose meshes come in pieces, and hands the results
 * back. Gradients given for pieces are joined at the nodes of their whole; later, what was found
 * for it is divided among the meshes. Both steps go by the parts: `whole` is an index among the
 * bodies, and a null `body` marks a mesh that isn't a piece. What a whole keeps on its faces goes
 * to the meshes of its pieces, too.
 */
#include "Corvane/src/gradients/GradientsOfPieces.h"

#include "Corvane/src/gradients/FlowBalances.h"
#include "Corvane/src/gradients/HeatFromMetal.h"
#include "Corvane/src/gradients/LayersUnderEddies.h"
#include "Corvane/src/sides/OuterFaces.h"

namespace yol {

// What the whole keeps by variable for each of its outer faces.
template <class ByVariable>
static void giveOnFaces(const std::string& variable, const WholeBody& body, const WholeBody::Piece& piece,
                        const DomainGeometry& mesh) {
    using List = typename ByVariable::mapped_type;
    mesh.getKept<ByVariable>()[variable] =
        body.takeOnFaces(piece, body.getMesh().getKept<ByVariable>()[variable], List(OuterFaces::of(mesh).size()));
}

static void giveFaceSets(const WholeBody& body, const WholeBody::Piece& piece, const DomainGeometry& mesh) {
    const WallsAtGiven& ofWhole = body.getMesh().getKept<WallsAtGiven>();
    WallsAtGiven own;
    // A piece numbers its sets from 1, and `faceSets` has their numbers in the whole: with {4, 7}
    // and a whole that keeps 7, the piece gets 2.
    for (size_t i = 0; i < piece.faceSets.size(); ++i)
        if (ofWhole.contains(piece.faceSets[i]))
            own.insert(int(i) + 1);
    mesh.getKept<WallsAtGiven>() = std::move(own);
}

GradientTask::Given joinThoseOfPieces(const GradientTask::Given& given, const std::vector<WholeBodies::Part>& parts,
                                      std::vector<TripletYOLVector>& joined) {
    std::vector<char> areMissing(joined.size());
    for (size_t i = 0; i < parts.size(); ++i)
        areMissing[parts[i].whole] |= !given[i];
    // Stays null for bodies with a missing piece. Others may point into `joined`, which therefore
    // must outlive them and not be resized.
    GradientTask::Given ofBodies(joined.size());
    for (size_t i = 0; i < parts.size(); ++i) {
        const auto& [whole, body, piece] = parts[i];
        if (areMissing[whole])
            continue;
        ofBodies[whole] = body ? &joined[whole] : given[i];
        // The first piece makes room for all vertices of the whole, and later ones fill in theirs.
        // So `joined` has to come with empty lists.
        if (body && joined[whole].empty())
            joined[whole] = TripletYOLVector(body->getMesh().getVertices().size());
        // At a node that several pieces share, the gradient of the last one stays.
        for (size_t node = 0; body && node < piece->nodes.size(); ++node)
            joined[whole][size_t(piece->nodes[node])] = (*given[i])[node];
    }
    return ofBodies;
}

Gradients divideAmongPieces(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                            const GradientTask::Given& given, const WholeBodies& bodies, Gradients ofBodies) {
    Gradients divided{std::vector<TripletYOLVector>(meshes.size())};
    divided.corrected.resize(ofBodies.corrected.empty() ? 0 : meshes.size());
    divided.inCells.resize(ofBodies.inCells.empty() ? 0 : meshes.size());
    divided.turning = bodies.listPieces(ofBodies.turning);
    for (size_t i = 0; i < meshes.size(); ++i) {
        const auto& [whole, body, piece] = bodies.getParts()[i];
        TripletYOLVector& atVertices = ofBodies.atVertices[whole];
        // A mesh with gradients of its own gets an empty list here, even if its whole was worked
        // out for the sake of another piece.
        if (given[i] || atVertices.empty())
            continue;
        if (!body) {
            divided.atVertices[i] = std::move(atVertices);
            if (!divided.corrected.empty())
                divided.corrected[i] = std::move(ofBodies.corrected[whole]);
            if (!divided.inCells.empty())
                divided.inCells[i] = std::move(ofBodies.inCells[whole]);
            continue;
        }
        // Read and not moved from, as other pieces need the same whole. This comes first, since
        // the means on faces below are made from it.
        divided.atVertices[i] = body->takeAtNodes(*piece, atVertices);
        if (!divided.corrected.empty() && !ofBodies.corrected[whole].onFaces.empty())
            divided.corrected[i].onFaces = body->takeOnFaces(*piece, ofBodies.corrected[whole].onFaces,
                                                             OuterFaces::findMeans(*meshes[i], divided.atVertices[i]));
        if (!divided.inCells.empty())
            divided.inCells[i] = body->takeInElements(*piece, ofBodies.inCells[whole]);
        giveOnFaces<GuessedHeatByVariable>(variable, *body, *piece, *meshes[i]);
        giveOnFaces<HeatFromMetalByVariable>(variable, *body, *piece, *meshes[i]);
        giveOnFaces<SpreadInFlow>(variable, *body, *piece, *meshes[i]);
        giveOnFaces<CarriedByEddies>(variable, *body, *piece, *meshes[i]);
        giveFaceSets(*body, *piece, *meshes[i]);
    }
    return divided;
}

} // namespace yol
