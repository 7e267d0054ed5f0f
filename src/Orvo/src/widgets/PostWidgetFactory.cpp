#include "Orvo/src/widgets/PostWidgetFactory.h"

#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/VariableWidgets.h"

using namespace QStringUtils;

namespace {

ParamWgt* createSelector(QWidget* parent, const QString& name, const QString& type, const ParamMap& settings) {
    if (type == "domain")
        return new DomainParamWgt(parent, name);
    if (type == "location") {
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

} // namespace

ParamWgt* PostWidgetFactory::doCreateWidget(QWidget* parent, const QString& name, const QString& type,
                                            const ParamMap& settings) const {
    ParamWgt* selector = name.isEmpty() ? nullptr : createSelector(parent, name, type, settings);
    if (!selector)
        return WidgetFactory::doCreateWidget(parent, name, type, settings);
    selector->setValue(settings.value("default", type == "domain" ? "All Domains" : ""));
    return selector;
}
