/*
 * Creates the selector widgets for domains, locations and variables, and leaves other types to the
 * base class. createSelector() returns null for a type it does not know, which leads to that
 * fallback. A selector that was made gets its default value, and the one named "Rotor Blades" also
 * a check on its choice.
 */
#include "Orvo/src/widgets/PostWidgetFactory.h"

#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/VariableWidgets.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"

using namespace QStringUtils;

namespace {

ParamWgt* createSelector(QWidget* parent, const QString& name, const QString& type, const ParamMap& settings) {
    if (type == "domain")
        return new DomainParamWgt(parent, name);
    if (type == "location") {
        // Types are compared in upper case and categories in lower case. The category counts only
        // if no type is given, and is "point" if that is missing too.
        LocatorOptions options{.types = qStringToQStringList(settings.value("location type").toUpper()),
                               .multiple = true};
        if (options.types.isEmpty())
            options.categories = qStringToQStringList(settings.value("location category", "point").toLower());
        return new LocatorParamWgt(parent, name, options);
    }
    if (type != "variable")
        return nullptr;
    if (isTrue(settings.value("multiselect")))
        return new VariableParamWgt(parent, name, {.multiple = true});
    return new PostVariableParamWgt(parent, name);
}

// The pressure on one side of a blade alone has many times the torque of the whole one.
QString findMissingSide(const QString& blades) {
    // Compares the number of blade regions in each domain before and after the chosen ones are
    // removed. Of two sides, one chosen leaves 1 < 2 and gives the message; none chosen leaves 2,
    // and both leave an empty list, so neither is reported. An empty result means no objection.
    const QStringList chosen = getLocationPaths(blades);
    for (const QString& domain : engine().getObjectPathsByType("DOMAIN")) {
        QStringList sides = getTurboRegionPaths(domain, "Blade Region");
        const auto count = sides.size();
        sides.removeIf([&](const QString& side) { return chosen.contains(side); });
        if (!sides.isEmpty() && sides.size() < count)
            return QUserMsg("'%1' is a part of the same blades. Choose all of their parts, or a surface group of those "
                            "that you mean.")
                .arg(getLocationDisplayName(sides.front()));
    }
    return {};
}

} // namespace

ParamWgt* PostWidgetFactory::doCreateWidget(QWidget* parent, const QString& name, const QString& type,
                                            const ParamMap& settings) const {
    ParamWgt* selector = name.isEmpty() ? nullptr : createSelector(parent, name, type, settings);
    if (!selector)
        return WidgetFactory::doCreateWidget(parent, name, type, settings);
    selector->setValue(settings.value("default", type == "domain" ? "All Domains" : ""));
    // The check reads the value when it runs, not the default set above.
    if (name == "Rotor Blades")
        selector->addCheck([selector] { return findMissingSide(selector->getValue()); });
    return selector;
}
