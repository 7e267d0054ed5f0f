/*
 * Sets up the gradients of one variable over several domains, with a source for each domain that
 * needs one and the joints between them. Once slopes have been made, partWhereSlopesTurn compares
 * them across the joints and, where they turn, replaces the joints by parted ones.
 */
#include "Corvane/src/gradients/GradientTask.h"

#include "Corvane/src/gradients/TurnsInJoints.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

static GradientTask::Sources makeSources(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                                         const GradientTask::Given& given, TROVDIImp& results) {
    GradientTask::Sources sources(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i) {
        if (!given[i])
            sources[i] = std::make_unique<GradientSource>(variable, *meshes[i], results);
        if (sources[i] && !sources[i]->scalar)
            sources[i].reset();
    }
    return sources;
}

// Keeps references to the variable, the meshes and the results, so these have to outlive the task.
// The members are made in the order of their declaration: `sources` has to come before `joints`,
// because hasAny reads it. The last argument is false only where some domains have values in
// elements and others at vertices.
GradientTask::GradientTask(const std::string& itsVariable, const std::vector<DomainGeometry*>& itsMeshes,
                           Given itsGiven, TROVDIImp& itsResults)
    : variable(itsVariable), meshes(itsMeshes), results(itsResults), given(std::move(itsGiven)),
      sources(makeSources(variable, meshes, given, results)),
      joints(meshes, results, variable, !hasAny(true) || !hasAny(false)) {}

bool GradientTask::hasAny(bool inElements) const {
    return std::ranges::any_of(sources, [&](const auto& source) {
        return source && source->hasValues && (source->inElements != nullptr) == inElements;
    });
}

bool GradientTask::partWhereSlopesTurn(const std::vector<TripletYOLVector>& made) {
    if (!joints.getNodes())
        return false;
    Given all = given;
    // Fills the gaps, so `made` needs an entry at the place of each domain that had no gradient
    // given.
    for (size_t i = 0; i < all.size(); ++i)
        if (!all[i])
            all[i] = &made[i];
    turning = TurnsInJoints::find(meshes, joints.getNodes(), results)->list(all);
    if (!turning.empty())
        joints = GradientJoints(meshes, results, variable, true, turning);
    return !turning.empty();
}

void GradientTask::warnOf(const std::vector<std::string>& domains, const UserMsg& text) const {
    if (domains.empty() || !WarningsOnce::isNew("gradients: " + text.str() + variable))
        return;
    // For three domains, the first of them "a", the text gets "'a' and 2 more".
    const std::string first = "'" + StringUtilities::pathBaseName(domains.front()) + "'";
    warn(UserMsg(text).arg(variable).arg(
        domains.size() == 1 ? first : UserMsg("%1 and %2 more").arg(first).arg(domains.size() - 1).str()));
}

} // namespace yol
