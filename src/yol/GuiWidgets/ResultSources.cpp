/*
 * Remembers the parameters a result was calculated from and tells later whether they still hold.
 * take stores the source objects without the parameters that concern their look; haveChanged reads
 * the same selection again and compares, so a new colour does not count, but an edited or deleted
 * source does.
 */
#include "yol/GuiWidgets/ResultSources.h"

#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

namespace {

bool isLook(const QString& path, const QString& parameter) {
    const yol::ParameterFacets* facets = findParameterFacets(QStringUtils::getTypeFromPath(path), parameter);
    return facets && (facets->event == "colour" || facets->event == "symbol" || facets->event == "render");
}

ParamCollection readSources() {
    ParamCollection sources;
    for (const QString& root : engine().getObjectsByParent("/")) {
        const QString type = QStringUtils::getTypeFromPath(root);
        const yol::TypeDefinition* definition = findTypeDefinition(type);
        const bool isSource = type == "DATA READER" || type == "LIBRARY" ||
                              (definition && (definition->isA("geometry") || definition->isA("variable")));
        if (isSource)
            sources.merge(engine().getParameters(root, EngineInterface::storedUnits, true));
    }
    for (auto& [path, parameters] : sources)
        std::erase_if(parameters, [&path](const auto& parameter) { return isLook(path, parameter.first); });
    return sources;
}

} // namespace

void ResultSources::take() {
    objects_ = readSources();
}

// New objects change no result.
bool ResultSources::haveChanged() const {
    // An empty snapshot would compare as unchanged anyway; this saves reading the engine.
    if (objects_.empty())
        return false;
    const ParamCollection now = readSources();
    // Each remembered object must still exist with at least its remembered pairs: {a=1} matches
    // {a=1, b=2} but not {a=2}. The comparison relies on sorted parameters.
    return !std::ranges::all_of(objects_, [&now](const auto& object) {
        const auto found = now.find(object.first);
        return found != now.end() && std::ranges::includes(found->second, object.second);
    });
}
