/*
 * Hooks the views into the engine: object types, calculations, a graphic transformer, ways to find
 * names and cases, an observer and the actions of the command language. The engine calls back into
 * these later, so registerViews only sets them up and runs none of them. The observer acts on each
 * notice that an update is about to begin and clears away references to views that do not exist.
 */
#include "Corvane/src/views/ViewsArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/views/FigureObjects.h"
#include "Corvane/src/views/PostGraphicTransformer.h"
#include "Corvane/src/views/PostTextZAQObject.h"
#include "Corvane/src/views/PostViewZAQObject.h"
#include "Corvane/src/views/PostVisibilityExecutor.h"
#include "Corvane/src/views/RedrawCalcFunc.h"
#include "Corvane/src/views/TextItemZAQObject.h"
#include "Corvane/src/views/UnitSystemCalcFunc.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "Corvane/src/views/ViewportViewExecutor.h"
#include "Corvane/src/views/ViewTransformCalcFunc.h"
#include "yol/ActionFunctions/PrintExecutor.h"
#include "yol/CalcFunctions/LegendCalcFunc.h"
#include "yol/DynamicLoader/Calculations.h"
#include "yol/GeometricZAQ/AutoLegendExecutor.h"
#include "yol/GeometricZAQ/CameraExecutors.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// Nothing stays that belongs to a view that has gone, or that a state names and lacks.
class ViewObserver : public Observer {
    void update(NotifyType) override {
        if (ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject())
            manager->replaceMissingViews();
        for (const ZAQObject* legend : ObjectDB::instance()->getAllObjectsByType("DEFAULT LEGEND"))
            if (const std::string view = legend->getValue("Related Object");
                !view.empty() && !findNamedObject(view, {"VIEW"}))
                ObjectDB::instance()->deleteObject(legend->getPath());
    }
};

} // namespace

void registerViews() {
    ColourMapZAQObject::registerBaseType();
    ViewZAQObject::registerBaseType();
    PostViewZAQObject::registerBaseType();
    PostTextZAQObject::registerBaseType();
    TextItemZAQObject::registerBaseType();
    CoordinateFrameZAQObject::registerBaseType();
    ViewportManagerZAQObject::registerBaseType();
    Calculations::add("RedrawCalcFunc", new RedrawCalcFunc);
    Calculations::add("UnitSystemCalcFunc", new UnitSystemCalcFunc);
    Calculations::add("ViewTransformCalcFunc", new ViewTransformCalcFunc);
    // Static, because the engine keeps the address after this function has returned; the same
    // holds for the observer below.
    static PostGraphicTransformer transformer;
    GeometricZAQObject::setGraphicTransformer(&transformer);
    LegendCalcFunc::setPlotNaming(getNameOfOriginal);
    // The cases that an object has of its own come first. The case of its figure is asked for only
    // when findOwnCases gives an empty string.
    Reads::setCaseFinder([](const ZAQObject& object) {
        const std::string own = findOwnCases(object);
        return own.empty() ? findCaseOfFigure(object) : own;
    });
    static ViewObserver observer;
    ZAQCoreAPI::instance()->attach(&observer, zaqNotify::aboutToUpdate);

    addAction({"show", "hide", "toggle"}, new PostVisibilityExecutor);
    addAction({"print"}, new PrintExecutor);
    addAction({"autolegend"}, new AutoLegendExecutor);
    addAction({"centerview"}, new CenterViewExecutor);
    addAction({"setcamera"}, new SetCameraExecutor);
    addAction({"viewersize"}, new ViewerSizeExecutor);
    // Action names are registered in lower case, while a command may be written as
    // setViewportView.
    addAction({"setviewportview"}, new ViewportViewExecutor);
}

} // namespace yol
