#include "Orvo/src/turbo/TurboPlotPanel.h"

#include "Orvo/src/widgets/DomainListExpander.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"

using namespace QStringUtils;

TurboPlotPanel::TurboPlotPanel(QWidget* parent, const QString& title, const QString& mainObject)
    : ZAQObjectEditor(parent, getNameFromPath(mainObject), {.type = getTypeFromPath(mainObject)}),
      rows_(FormBuilder(*this, "Turbo Plotter").tab({}, title)) {
    setCaptionText(QUserMsg("Details of <b>%1</b>").arg(translated(title)));
    setCaptionEnabled(true);
    showResetButton(false);
    getDefaultButton()->hide();
}

void TurboPlotPanel::resetPlot() {
    lastRead_.clear();
}

ParamMap TurboPlotPanel::readObject(const QString& path) {
    return engine().doesObjectExist(path) ? engine().getObjectParamsByPath(path, EngineInterface::storedUnits)
                                          : engine().getParamsForObjectType(getTypeFromPath(path));
}

void TurboPlotPanel::doUpdateZAQ() {
    const ParamCollection state = readState();
    ParamCollection changes;
    for (const auto& [path, values] : state) {
        const ParamMap& before = lastRead_[path];
        for (const auto& [name, value] : values)
            if (!before.contains(name) || before.at(name) != value)
                changes[path][name] = value;
    }
    lastRead_ = state;
    setState(changes);
}

void addAveraging(const Rows& rows, const Choices& modes) {
    rows.row(averagingMode, "Circ Average").choices(modes);
    rows.row(averagingSamples, "Max Samples").range(2, 3600).shownIf(is(averagingMode, "Length"));
}

QStringPair splitAveragedVariable(const QString& variable, const QString& location) {
    for (const char* mode : {"Length", "Area", "Mass"})
        if (const QString ending = getCAVariableName("?", location, mode).mid(1); variable.endsWith(ending))
            return {variable.chopped(ending.size()), mode};
    return {variable, "None"};
}
