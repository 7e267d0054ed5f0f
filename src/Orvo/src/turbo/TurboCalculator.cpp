/*
 * Keeps one table of macro names and files, from which both the list of names and the loaded
 * calculator are made, so the two agree in content and order.
 */
#include "Orvo/src/turbo/TurboCalculator.h"

#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/widgets/PostWidgetFactory.h"
#include "yol/GuiExpressions/MacroCalculator.h"

namespace {

const struct {
    const char *name, *file;
} macros[] = {{"Gas Compressor Performance", "compressorPerformTurbo.cse"},
              {"Gas Turbine Performance", "turbinePerformTurbo.cse"},
              {"Pump Performance", "pumpPerformTurbo.cse"},
              {"Liquid Turbine Performance", "liquidTurbPerformTurbo.cse"},
              {"Fan Noise", "turboNoise.cse"}};

} // namespace

QStringList getTurboMacroNames() {
    QStringList names;
    for (const auto& macro : macros)
        names << macro.name;
    return names;
}

MacroCalculator* makeTurboCalculator(QWidget* parent) {
    // Static, so that the factory outlives the calculator it is handed to.
    static const PostWidgetFactory factory;
    auto* calculator = new MacroCalculator(factory, parent, "Turbo Calculator");
    calculator->setHelpId("Turbo Macro Editor");
    // The variable, once set, replaces the whole default folder including "macros", not just the
    // main directory.
    const QDir folder(qEnvironmentVariable("YOL_LOCAL_DATA_DIR", ConfigStore::instance()->getMainDir() + "macros"));
    for (const auto& macro : macros)
        calculator->loadMacro(folder.filePath(macro.file));
    return calculator;
}
