/*
 * Sorts the boundaries of one mesh into walls and openings, then tells for a wall, by its number,
 * which rigid motion fits the flow beside it. The constructor does the sorting, finds the frames
 * and adds its walls to the wholes that meshes share. After that findMotion weighs the settings,
 * the motion of the mesh, the cells beside the wall and, where these leave doubt, other timesteps.
 * A wall has the same number in boundaries_, walls_, rows_ and the proofs, so their order must
 * stay alike. A whole is judged once and remembered, so all meshes must have added their parts
 * before the first findMotion.
 */
#include "Corvane/src/gradients/MovingWalls.h"

#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/MotionOfMesh.h"
#include "Corvane/src/sides/readVerticesAt.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/InstantsAround.h"
#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/store/RunRanges.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace yol {

// By boundary: walls are those that nothing passes. Where the flow slips along one, as the file says, it is neither.
void MovingWalls::findWalls() {
    const std::string& domain = mesh_.getNameInFile();
    const auto slips = [&](const std::string& boundary) {
        const trovdi::DIBoundaryInfo& info = results_.getBoundaryInfoMap().at(boundary);
        return info.type == "SYMMETRY" || info.isFrictionless;
    };
    for (const std::string& boundary : results_.getDomainInfoMap().at(domain).boundaries)
        for (const auto& [path, faceSets] : results_.getBoundaryGeometryInfoMap(false).at(boundary).faceSets)
            if (path == domain && !slips(boundary)) {
                const FaceSets all(faceSets.begin(), faceSets.end());
                // A single face set that is passed makes an opening of the whole boundary.
                if (findPassedFaceSets(mesh_, {all.begin(), all.end()}, results_).empty()) {
                    boundaries_.push_back(boundary);
                    walls_.push_back(all);
                } else
                    openings_[boundary] = all;
            }
}

MovingWalls::MovingWalls(const DomainGeometry& mesh, const VectorVariable& velocity, const Variable* viscosity,
                         const std::vector<Turn>& copies, TROVDIImp& results, Wholes& wholes)
    : mesh_(mesh), name_(velocity.getName()), viscosity_(viscosity ? viscosity->getName() : ""), results_(results),
      wholes_(wholes), eddies_(mesh, results), inCells_(velocity, viscosity, eddies_, mesh) {
    findWalls();
    // The rows are kept with the mesh under walls_ as their key, so findWalls has to run first.
    // rows_ points into that store and owns nothing.
    rows_ = &mesh.getKept<LastUsed<std::vector<FaceSets>, std::vector<RowsAtWall>>>().get(
        walls_, [&] { return RowsAtWall::find(mesh, walls_, copies); });
    const FrameMotion frame(results, mesh.getNameInFile(), StationaryFrame::isVelocityAtRest(name_));
    // frames_[0] is always rest, and a second one follows only for a domain that moves. Further
    // down, a size of 1 therefore means that there is no such frame, and only then does the mesh
    // take part in the wholes.
    if (!frame.isAtRest())
        frames_.emplace_back(TripletD(frame.at({})), TripletD(frame.getSpin()));
    if (frames_.size() == 1)
        addToWholes();
}

void MovingWalls::addToWholes() {
    WallsAroundFlow::Boundaries walls;
    for (size_t i = 0; i < walls_.size(); ++i) {
        const RowsAtWall& rows = (*rows_)[i];
        wholes_.ofBoundaries[boundaries_[i]].parts.push_back({&rows, RowsAtWall::readFrom(inCells_, frames_[0])});
        // The side of a layer still counts as a part of its whole, but is not among the walls that
        // may enclose a passage.
        if (!rows.isSideOfLayer())
            walls[boundaries_[i]] = walls_[i];
    }
    wholes_.around.add(mesh_, openings_, walls);
}

// One that stands still in one frame moves in the other: the casing of a rotor, or its hub seen from outside.
std::optional<RigidMotion> MovingWalls::findMotion(size_t wall) {
    if ((*rows_)[wall].isSideOfLayer()) // the flow has no room to come to rest there
        return {};
    std::vector<RigidMotion> frames = frames_;
    // A motion that the settings or the mesh tell is not taken at once: it joins the frames as one
    // more candidate, and the contacts below decide between it and rest.
    if (frames.size() == 1)
        for (const std::optional<RigidMotion>& told :
             {readGiven(wall), MotionOfMesh::find(mesh_, results_).of(walls_[wall])})
            if (told)
                frames.push_back(*told);
    // The size is still 1 only if nothing was told. Strong proof from the timesteps doesn't
    // overrule the passage here, it only puts the boundary among the doubtful ones.
    if (frames.size() == 1 && restsAroundFlow(wall)) {
        if (findProof(wall, 0).isStrong())
            doubtful_.push_back(boundaries_[wall]);
        return frames[0];
    }
    const std::vector<RowsAtWall::Contact> contacts = findContacts(wall, frames);
    if (frames.size() == 1 && contacts[0].doubt > 0)
        if (const std::optional<RigidMotion> since = findMotionSince(wall, contacts[0].doubt))
            return since;
    // The slowest contact that sticks wins. With speeds of 3 and 0.5 that stick and 0.1 that
    // doesn't, the ranks are 3, 0.5 and DBL_MAX, so the second frame is taken. Equal ranks go to
    // the earlier frame, which favours rest. If nothing sticks, the first contact is found, and
    // the next check turns it down.
    const auto rank = [](const RowsAtWall::Contact& contact) { return contact.sticks ? contact.speed : DBL_MAX; };
    const auto found = std::ranges::min_element(contacts, {}, rank);
    // Contacts and frames share their order, so the place of the contact gives the frame. A wall
    // that swings gets the motion its cells tell instead, which swings has checked to be there.
    if (found->sticks)
        return frames.size() == 1 && swings(wall, *found) ? found->motion : frames[size_t(found - contacts.begin())];
    const bool isVague = frames_.size() == 1 && contacts[0].isVague; // a domain that turns tells of its walls, too
    if (isVague || (!results_.isTransientCase() && results_.getSetting("Run Type") == "Transient"))
        doubtful_.push_back(boundaries_[wall]);
    // Only the contacts of frames_ count here, not those of told motions, which come behind them.
    // If one of them has no motion, the flow is taken to slip. Otherwise the answer is that of
    // contacts[0], as seen at rest.
    const bool movesInAll = std::all_of(contacts.begin(), contacts.begin() + long(frames_.size()),
                                        [](const auto& contact) { return contact.motion.has_value(); });
    return movesInAll ? contacts[0].motion : std::nullopt;
}

std::vector<RowsAtWall::Contact> MovingWalls::findContacts(size_t wall, const std::vector<RigidMotion>& frames) const {
    std::vector<RowsAtWall::Contact> contacts;
    for (const RigidMotion& frame : frames)
        contacts.push_back((*rows_)[wall].findContact(RowsAtWall::readFrom(inCells_, frame)));
    // The contact of the whole replaces that of this part only if both leave room for a motion: a
    // part that sticks at rest without one keeps its own.
    const bool mayMove = !contacts[0].sticks || contacts[0].motion; // which all of its parts tell best
    if (frames.size() == 1 && mayMove)
        if (const RowsAtWall::Contact* const whole = lookAtWhole(wall); whole && whole->motion && !whole->sticks)
            contacts[0] = *whole;
    // Timesteps are asked only when no frame sticks by the cells shown, since they may have to be
    // read. The loop ends at frames_ because proofs exist for these alone, while frames may hold a
    // told motion as well.
    if (std::ranges::none_of(contacts, &RowsAtWall::Contact::sticks))
        for (size_t i = 0; i < frames_.size(); ++i)
            contacts[i].sticks = findProof(wall, i).mayRest();
    return contacts;
}

const RowsAtWall::Contact* MovingWalls::lookAtWhole(size_t wall) const {
    // The brackets add an empty entry for a boundary that has none, which then counts as fewer
    // than two parts.
    auto& [parts, contact] = wholes_.ofBoundaries[boundaries_[wall]];
    if (parts.size() < 2)
        return nullptr;
    if (!contact)
        contact = RowsAtWall::findContact(parts);
    return &*contact;
}

// A flow that pulses bends beside walls at rest as a steady one does beside walls that move. But those that go all
// round it, from where it comes in, don't travel with it.
bool MovingWalls::restsAroundFlow(size_t wall) const {
    // One passage is enough. It speaks for rest if the common travel of its walls runs along it,
    // or if they only slip, both judged within four radii of its middle: 0.04 for a radius of
    // 0.01.
    return std::ranges::any_of(
        wholes_.around.findAlong(boundaries_[wall]), [&](const WallsAroundFlow::Passage& passage) {
            std::vector<RowsAtWall::Part> parts;
            for (const std::string& boundary : passage.walls)
                std::ranges::copy(wholes_.ofBoundaries.at(boundary).parts, std::back_inserter(parts));
            const double reach = 4 * passage.radius;
            const std::optional<RigidMotion> travel = RowsAtWall::findTravel(parts, passage.middle, reach);
            return (travel && passage.isAlong(*travel)) || RowsAtWall::onlySlips(parts, passage.middle, reach);
        });
}

// When it turns round, a wall looks as if it were at rest.
bool MovingWalls::swings(size_t wall, const RowsAtWall::Contact& atRest) const {
    // The proof comes last because it may read many timesteps, which the two checks before it can
    // spare.
    return atRest.motion && !results_.hasMovingVertices(mesh_.getNameInFile()) && findProof(wall, 0).isDriving();
}

// The cells have felt little of it yet, but the timesteps around tell.
std::optional<RigidMotion> MovingWalls::findMotionSince(size_t wall, double doubt) {
    constexpr size_t most = 7; // timesteps: three on each side tell whether the wall swings
    if (results_.hasMovingVertices(mesh_.getNameInFile()))
        return {};
    const RowsAtWall::ProofOverTime proof = findProof(wall, 0);
    if (!proof.isCertain())
        return {};
    const RowsAtWall& rows = (*rows_)[wall];
    RowsAtWall::Change change;
    // The instant at time 0 is skipped, as inCells_ already holds it. Times of -2, -1, 0, 1 and 2
    // give two motions before and two after; a timestep that can't be read is left out.
    for (const Instant& instant : findInstantsAround(results_, most))
        if (const auto timestep = instant.time != 0 ? readTimestep(name_, instant.timestep) : std::nullopt)
            (instant.time < 0 ? change.before : change.after)
                .push_back(rows.findOneMotion(RowsAtWall::readFrom(timestep->inCells, frames_[0])));
    const RowsAtWall::FlowReader now = RowsAtWall::readFrom(inCells_, frames_[0]);
    if (rows.isSteady(change, rows.findOneMotion(now)))
        return {};
    // The motion just after the shown instant stands in for what the cells don't show yet. front()
    // relies on mayHaveSeen being true only with an entry in after.
    if (rows.mayHaveSeen(change, now))
        return change.after.front();
    if (proof.isMuch(doubt))
        doubtful_.push_back(boundaries_[wall]);
    return {};
}

std::optional<RigidMotion> MovingWalls::readGiven(size_t wall) const {
    TripletD velocity;
    // Reads settings such as "VelocityX at lid", one for each axis, and passes over empty ones.
    // The std::string is needed, since adding a char to a literal would only move a pointer. Text
    // that is no number makes std::stod throw.
    for (size_t c = 0; c < 3; ++c)
        if (const std::string part =
                results_.getSetting(std::string("Velocity") + "XYZ"[c] + " at " + boundaries_[wall]);
            !part.empty())
            velocity[c] = std::stod(part);
    // A velocity of zero counts as not told, so the flow is asked instead.
    return velocity.length() > 0 ? std::optional(RigidMotion(velocity, {})) : std::nullopt;
}

RowsAtWall::ProofOverTime MovingWalls::findProof(size_t wall, size_t frame) const {
    // Timesteps, which tell enough of ten heart beats. Where the mesh moves, they are read again for each one shown.
    const size_t most = results_.hasMovingVertices(mesh_.getNameInFile()) ? 8 : 32;
    using Key = std::tuple<std::string, std::vector<int>, std::vector<FaceSets>>;
    const std::vector<int> timesteps = chooseTimesteps(results_, most);
    // One pass finds the proofs of all walls and frames, and the mesh keeps them, so that asking
    // for the next wall reads nothing again. Another velocity, choice of timesteps or set of walls
    // makes a new key.
    const Proofs& proofs =
        mesh_.getKept<LastUsed<Key, Proofs>>().get({name_, timesteps, walls_}, [&] { return findProofs(timesteps); });
    // Empty proofs mean that fewer than two timesteps could be used; then the cells shown are the
    // only witness.
    if (!proofs.empty())
        return proofs[wall][frame];
    RowsAtWall::ProofOverTime shown;
    (*rows_)[wall].add(RowsAtWall::readFrom(inCells_, frames_[frame]), shown);
    return shown;
}

// The flow through a mesh that has turned, or become another one, can't be read by the cells that are shown.
static bool haveSameShape(const std::vector<float>& one, const std::vector<float>& other) {
    constexpr double slight = 0.05; // beside its size, as of a vessel that widens a little with each beat
    if (one.size() != other.size())
        return false;
    double changes = 0, size = 0;
    for (size_t axis = 0; axis < 3; ++axis) {
        // The sum of squares less n times the squared mean, where n is a third of the list, as it
        // holds x, y and z in turn. For 1, 2 and 3 that is 14 - 36 / 3 = 2.
        const auto addSquares = [&](auto valueOf, double& squares) { // of the differences from the mean
            double sum = 0, all = 0;
            for (size_t i = axis; i < one.size(); i += 3) {
                const double value = valueOf(i);
                sum += value;
                all += value * value;
            }
            squares += all - sum * sum * 3 / double(one.size());
        };
        addSquares([&](size_t i) { return double(one[i]); }, size);
        // A mere shift adds the same to all vertices and so cancels out: a mesh that has only been
        // moved keeps its shape.
        addSquares([&](size_t i) { return double(other[i]) - one[i]; }, changes);
    }
    // Both sums are squares, hence the squared limit of 0.0025. A mesh widened by 4 % gives 0.0016
    // of its size and passes, one widened by 6 % gives 0.0036 and doesn't.
    return changes <= slight * slight * size;
}

std::optional<MovingWalls::Timestep> MovingWalls::readTimestep(const std::string& velocity, int timestep) const {
    std::unique_ptr<Variable> values = readInElements(velocity, mesh_, results_, timestep);
    auto* const vector = dynamic_cast<VectorVariable*>(values.get());
    if (!vector)
        return {};
    vector->editAll(
        [&](TripletYOLVector& list) { DataStorage::instance()->transformVectorDirections(mesh_.getName(), list); });
    std::unique_ptr<Variable> viscosity =
        viscosity_.empty() ? nullptr : readInElements(viscosity_, mesh_, results_, timestep);
    // Built before the pointers are moved from. Moving them leaves the variables at their
    // addresses, so references to these stay valid in the Timestep, which owns them.
    const FlowInCells inCells(*values, viscosity.get(), eddies_, mesh_);
    return Timestep{std::move(values), std::move(viscosity), inCells};
}

MovingWalls::Proofs MovingWalls::findProofs(const std::vector<int>& timesteps) const {
    if (timesteps.size() < 2)
        return {};
    const std::string other = StationaryFrame::findOtherVelocity(name_, mesh_.getName());
    std::vector<RigidMotion> frames = frames_;
    // Refers to frames_ and not to the copy, whose last entry the loop below changes.
    const RigidMotion& own = frames_.back();
    // The other velocity is seen from the domain's own frame, so each frame is taken relative to
    // that. With spins of 0 for rest and 100 for the domain, they become -100 and 0. Without
    // another velocity the span is empty and the frames stay.
    for (RigidMotion& frame : other.empty() ? std::span<RigidMotion>() : std::span(frames))
        frame = RigidMotion(frame.at({}) - own.at({}), frame.getSpin() - own.getSpin());
    Proofs proofs(walls_.size(), std::vector<RowsAtWall::ProofOverTime>(frames.size()));
    const std::vector<float> shown = readVerticesAt(mesh_, results_, results_.getCurrentTimestep());
    size_t count = 0;
    for (const int timestep : timesteps) {
        const auto read = readTimestep(other.empty() ? name_ : other, timestep);
        // Without vertices to compare, each timestep that can be read is taken.
        if (!read || (!shown.empty() && !haveSameShape(shown, readVerticesAt(mesh_, results_, timestep))))
            continue;
        // Each wall writes to its own row of proofs, so the threads need no lock. Timesteps stay
        // in sequence outside, as they add to the same proofs.
        parallelFor(walls_.size(), 1, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                for (size_t frame = 0; frame < frames.size(); ++frame)
                    (*rows_)[i].add(RowsAtWall::readFrom(read->inCells, frames[frame]), proofs[i][frame]);
        });
        ++count;
    }
    return count > 1 ? proofs : Proofs();
}

} // namespace yol
