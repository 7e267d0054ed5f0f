/*
 * Turns the type word of a macro's input into a new form widget with its settings and a starting
 * value. Each known type ends in the starting helper, which takes "default" from the settings or
 * else the fallback for that type.
 */
#include "yol/GuiWidgets/WidgetFactory.h"

#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/ChoiceWidgets.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"

ParamWgt* WidgetFactory::doCreateWidget(QWidget* parent, const QString& name, const QString& type,
                                        const ParamMap& settings) const {
    // A key that is present counts even with an empty value; the fallback is for absent keys only.
    const auto setting = [&](const char* key, const QString& otherwise) {
        return settings.contains(key) ? settings.value(key) : otherwise;
    };
    const auto starting = [&](ParamWgt* widget, const QString& otherwise) {
        widget->setValue(setting("default", otherwise));
        return widget;
    };
    if (name.isEmpty())
        return nullptr;
    if (type == "text")
        return starting(new StringParamWgt(parent, name), {});
    if (type == "file")
        return starting(new FileParamWgt(parent, name), {});
    if (type == "check")
        return starting(new SimpleLogicalParamWgt(parent, name), "Off");
    if (type == "integer") {
        auto* number = new IntParamWgt(parent, name);
        // A limit that is no integer reads as 0.
        number->setRange(setting("min", "-1000000000").toInt(), setting("max", "1000000000").toInt());
        // Without a default the number starts at its lower limit, so "min" of 5 starts at 5, and
        // at 0 without either.
        return starting(number, setting("min", "0"));
    }
    if (type == "float") {
        auto* number = new FloatParamWgt(parent, name);
        number->setQuantityType(settings.value("quantity"));
        // Without a quantity the preferred units are empty and the text is a plain "0".
        return starting(number, withUnits("0", UnitsOffer::forQuantity(settings.value("quantity")).preferred));
    }
    if (type == "list") {
        const QStringList values = QStringUtils::qStringToQStringList(settings.value("values"), ',');
        auto* list = new ComboParamWgt(parent, name);
        list->setValueList(values);
        return starting(list, values.value(0));
    }
    return nullptr;
}
