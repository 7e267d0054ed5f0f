/*
 * Shows the value of a variable at one point of the 3-D view. A picked point comes through
 * PointField to takePick, which adds the variable and case of the picked object; a typed one goes
 * straight to probe. Both end in measure, which writes a point object, the mark, to the engine,
 * and showValue then evaluates an expression at it. isProbed_ tells whether the shown point has
 * been measured: a change of the point resets it, and doUpdateZAQ consults it to decide whether an
 * engine update calls for a fresh value.
 */
#include "Orvo/src/reports/ProbeWindow.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/widgets/CaseParamWgt.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiViewer/PickHandler.h"
#include "yol/GuiViewer/ViewerWindow.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/Ranges.h"

namespace {

// The path leads to the mark, and showValue puts the bare name into its expression, so both come
// from one string.
const QString location = "Probe Point", pointPath = "/INTERNAL POINT:" + location;

QString colourVariableOf(const QString& path) {
    const ParamMap object = engine().getObjectParamsByPath(path);
    return object.value("Colour Mode", "Constant") == "Constant" ? QString() : object.value("Colour Variable");
}

QString caseOf(const PickData& object) {
    if (isCaseComparisonActive() && isDifferencePlotObjectName(object.name))
        return differenceCaseLabel();
    const QString caseName = getCaseNameFromPath(object.context);
    return caseName.isEmpty() ? caseName : caseComparisonLabel(caseName);
}

// The symbol of a point is larger than the point.
std::vector<float> centreOf(const QString& pointObject, const std::vector<float>& otherwise) {
    const auto& units = *yol::GuiUnitSystemHandler::instance();
    const ParamMap object = engine().getObjectParamsByPath(pointObject);
    std::vector<float> centre;
    // The picked position is used instead when a coordinate does not convert, when there are not
    // exactly three, or when the point is not defined by XYZ. emplace_back hands convertValue the
    // new element to fill.
    for (const QString& text : object.value("Point").split(','))
        if (!units.convertValue(text, units.getBaseUnitsFromQuantity("Length"), centre.emplace_back()))
            return otherwise;
    return centre.size() == 3 && object.value("Option") == "XYZ" ? centre : otherwise;
}

} // namespace

class ProbeWindow::PointField : public Float3ParamWgt {
  public:
    explicit PointField(ProbeWindow& window) : Float3ParamWgt(&window, "Point"), window_(window) {}
    void setPickedValueInBaseUnits(const std::vector<float>& point) override { window_.takePick(point); }

  private:
    ProbeWindow& window_;
};

ProbeWindow::ProbeWindow()
    : ZAQObjectWidget(nullptr, "Probe"), point_(new PointField(*this)), stick_(new QToolButton),
      variables_(new QComboBox), case_(new CaseParamWgt(this, {}, {.followComparison = true, .difference = true})),
      result_(new QLineEdit) {
    setHelpId("Probe");
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    lists_.setAllowRelatedObjectVariables(false);
    point_->useMinimalGui();
    point_->setQuantityType("Length");
    point_->setPickable(true);
    point_->setValue("0, 0, 0");
    stick_->setIcon(yol::getIcon("window-pin"));
    stick_->setToolTip(QUserMsg("Probe only this variable"));
    stick_->setAutoRaise(true);
    stick_->setCheckable(true);
    case_->useMinimalGui();
    case_->setToolTip(QUserMsg("Probe for values from this case"));
    result_->setToolTip(QUserMsg("Probe Results"));
    result_->setReadOnly(true);
    auto* close = new QToolButton;
    close->setIcon(yol::getIcon("close"));
    close->setToolTip(QUserMsg("Close the probe"));
    close->setAutoRaise(true);

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(5, 3, 0, 3);
    row->addWidget(new QLabel(QUserMsg("Probe At")));
    row->addWidget(point_, 5);
    row->addWidget(stick_);
    row->addWidget(variables_, 2);
    row->addWidget(case_, 2);
    row->addWidget(result_, 2);
    row->addWidget(close);

    connect(point_, &ParamWgt::stateChanged, this, &ProbeWindow::forget);
    // A change of the point runs forget, which clears the result. The queued call lets probe come
    // after the field has dealt with the edit.
    for (QLineEdit* field : point_->findChildren<QLineEdit*>())
        connect(field, &QLineEdit::editingFinished, this, &ProbeWindow::probe, Qt::QueuedConnection);
    connect(point_->findChild<QComboBox*>(), &QComboBox::activated, this, &ProbeWindow::probe); // the units
    connect(case_, &ParamWgt::stateChanged, this, &ProbeWindow::probe);
    // activated comes from the user's choice only, so refilling the list in updateVariableList
    // does not probe. The last entry is "Other...", and an empty answer to it keeps the variable.
    connect(variables_, &QComboBox::activated, this, [this](int index) {
        const bool isOther = index == variables_->count() - 1;
        chooseVariable(isOther ? lists_.getFirstVariableFor(pointPath) : variables_->itemText(index));
        probe();
        startPicking();
    });
    connect(close, &QToolButton::clicked, this, &QWidget::hide);
}

void ProbeWindow::reset() {
    lists_.clearLists();
    forget();
}

void ProbeWindow::hideValue() {
    // isProbed_ stays as it is, so the next update brings the value back. After forget it takes a
    // new probe.
    result_->clear();
}

void ProbeWindow::forget() {
    isProbed_ = false;
    result_->clear();
}

void ProbeWindow::showEvent(QShowEvent* event) {
    ZAQObjectWidget::showEvent(event);
    startPicking();
    QTimer::singleShot(0, this, &ZAQObjectWidget::updateZAQ);
}

// The mark goes with the strip, so that it is in no figure of the report either.
void ProbeWindow::hideEvent(QHideEvent* event) {
    ZAQObjectWidget::hideEvent(event);
    result_->clear();
    // Runs after the event and looks again, in case the strip has been shown in the meantime.
    // isProbed_ stays set, so that on reopening doUpdateZAQ measures the same point anew.
    QTimer::singleShot(0, this, [this] {
        if (!isVisible() && engine().doesObjectExist(pointPath))
            engine().runZAQ(EngineInterface::makeZAQ({}, {pointPath}), false);
    });
}

void ProbeWindow::startPicking() {
    ViewerWindow::instance()->getPickHandler().notifyPointPicking(point_);
    point_->setPicking(true);
}

// A probe is followed by an update: that only asks, unless the mark is gone, with the strip or with the results.
void ProbeWindow::doUpdateZAQ() {
    if (!isVisible())
        return;
    point_->refresh();
    case_->updateListFromZAQ();
    case_->setShown(hasMultipleCases());
    updateVariableList();
    // With no case loaded, measure clears the field and returns before it touches isProbed_, so
    // the point is measured once there are results again.
    if (isProbed_)
        engine().doesObjectExist(pointPath) && !loadedCaseNames().empty() ? showValue() : measure(false);
}

void ProbeWindow::updateVariableList() {
    QStringList names = lists_.getVariablesFor(variable_, pointPath);
    // The choice falls back to the default variable, then to Pressure, then to the first name.
    // With no names at all variable_ ends up empty, and measure then only clears the result.
    if (!names.contains(variable_))
        variable_ = lists_.getDefaultVariableFor(pointPath);
    if (!names.contains(variable_))
        variable_ = names.contains("Pressure") ? "Pressure" : names.value(0);
    lists_.addRecentVariable(variable_);
    variables_->clear();
    variables_->addItems(names << QUserMsg("Other..."));
    variables_->setCurrentIndex(variables_->findText(variable_));
    variables_->setToolTip(variable_);
}

void ProbeWindow::chooseVariable(const QString& variable) {
    if (!variable.isEmpty())
        variable_ = variable;
    updateVariableList();
}

void ProbeWindow::takePick(std::vector<float> point) {
    const std::vector<PickData> objects = ViewerWindow::instance()->getPickHandler().lastPicked().objects;
    const PickData object = objects.empty() ? PickData() : objects.front();
    const QString source = getDifferenceSourcePath(object.path), original = source.isEmpty() ? object.path : source;
    setPointToProbe(QStringUtils::getTypeFromPath(original) == "POINT" ? centreOf(original, point) : point,
                    object.path == pointPath ? QString() : colourVariableOf(object.path), caseOf(object));
}

void ProbeWindow::setPointToProbe(const std::vector<float>& point, const QString& variable, const QString& caseName) {
    if (point.size() != 3)
        return;
    chooseVariable(stick_->isChecked() ? QString() : variable);
    if (!caseName.isEmpty())
        case_->setValue(caseName);
    case_->updateListFromZAQ();
    // The qualified call reaches the base class. A plain one would go to PointField, from there to
    // takePick and back here without end.
    point_->Float3ParamWgt::setPickedValueInBaseUnits(point);
    probe();
}

void ProbeWindow::probe() {
    // A mark that exists but is not visible in the current view has to move there.
    measure(engine().doesObjectExist(pointPath) && !ViewUtilities::isVisibleInCurrentView(pointPath));
}

// There is one mark, in the view in which the user has probed last.
void ProbeWindow::measure(bool movesMark) {
    result_->clear();
    if (!isVisible() || variable_.isEmpty() || loadedCaseNames().empty())
        return;
    // From here on the former point no longer counts: a faulty input or a failed run leaves
    // isProbed_ false, and later updates do not measure by themselves.
    isProbed_ = false;
    if (const QString problem = point_->getProblem(); !problem.isEmpty())
        return result_->setText(problem);
    const ParamMap mark = {{"Option", "XYZ"},           {"Point", point_->getValue()},   {"Colour Variable", variable_},
                           {"Colour Mode", "Constant"}, {"Colour", "0.5, 0.5, 0.5"},     {"Symbol Size", "9"},
                           {"Point Symbol", "Point2D"}, {"Symbol Size Mode", "Absolute"}};
    // To move the mark, the old object is removed and made again in one ZAQ, together with the
    // command that shows it in the current view. A mark that stays just gets new values, and its
    // visibility is not touched.
    const bool isNew = movesMark || !engine().doesObjectExist(pointPath);
    const QString show = isNew ? ViewUtilities::getSetObjectVisibilityZAQ(pointPath, true) : QString();
    const QStringList former = movesMark ? QStringList(pointPath) : QStringList();
    isProbed_ = engine().runZAQ(EngineInterface::makeZAQ({{pointPath, mark}}, former, show), false);
    if (isProbed_)
        showValue();
}

void ProbeWindow::showValue() {
    // For Pressure and a case A the expression reads probe(Pressure)@CASE:A.Probe Point. An error
    // appears in the field as text, without its prefix.
    const QString value =
        engine().evaluateExpression("probe(" + variable_ + ")@CASE:" + case_->getValue() + "." + location);
    result_->setText(QString(value).remove("ERROR: "));
    result_->setCursorPosition(0);
}
