#include "Corvane/src/gradients/GradientTask.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

static GradientTask::Sources makeSources(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                                         const std::vector<bool>& isNeeded, TROVDIImp& results) {
    GradientTask::Sources sources(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i) {
        if (isNeeded[i])
            sources[i] = std::make_unique<GradientSource>(variable, *meshes[i], results);
        if (sources[i] && !sources[i]->scalar)
            sources[i].reset();
    }
    return sources;
}

GradientTask::GradientTask(const std::string& itsVariable, const std::vector<DomainGeometry*>& itsMeshes,
                           const std::vector<bool>& isNeeded, TROVDIImp& itsResults)
    : variable(itsVariable), meshes(itsMeshes), results(itsResults),
      sources(makeSources(variable, meshes, isNeeded, results)),
      joints(meshes, results, variable, !hasAny(true) || !hasAny(false)) {}

bool GradientTask::hasAny(bool inElements) const {
    return std::ranges::any_of(sources, [&](const auto& source) {
        return source && source->hasValues && (source->inElements != nullptr) == inElements;
    });
}

void GradientTask::warnOf(const std::vector<std::string>& domains, const UserMsg& text) const {
    if (domains.empty() || !WarningsOnce::isNew("gradients: " + text.str() + variable))
        return;
    const std::string first = "'" + StringUtilities::pathBaseName(domains.front()) + "'";
    warn(UserMsg(text).arg(variable).arg(
        domains.size() == 1 ? first : UserMsg("%1 and %2 more").arg(first).arg(domains.size() - 1).str()));
}

} // namespace yol
