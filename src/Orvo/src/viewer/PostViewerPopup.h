#pragma once

#include "Orvo/src/viewer/Placement.h"
#include "Orvo/src/widgets/VariableListUtilities.h"
#include "yol/GuiViewer/ViewerPopupBase.h"

#include <QColor>

// The menus of the 3-D view: for the empty view (ViewMenu.cpp), and for each type of object a choice of sections that
// change its looks (AppearanceMenus.cpp) or make new objects where it was hit (InsertMenu.cpp).
class PostViewerPopup : public ViewerPopupBase {
  public:
    using ViewerPopupBase::ViewerPopupBase;

    void reset() { variableLists_.clearLists(); }
    void setMonitorRunActive(bool isActive) { monitorRunActive_ = isActive; } // nothing is inserted or probed then

  protected:
    void addObjectMenu(QMenu& menu, const PickData& object, const PickHandler::Point& point) override;
    void addViewMenu(QMenu& menu) override;
    void recordHiddenObject(const QString& path) override;

  private:
    using Section = void (PostViewerPopup::*)(QMenu&);
    using Chosen = std::function<void(const QString& value)>;
    static std::vector<Section> sectionsFor(const QString& type);

    // One entry for each value, with a check mark at the current one. Words of the program are translated, names not.
    enum class Texts { words, names };
    static void addChoices(QMenu& menu, Texts texts, const QStringList& values, const QString& current,
                           const Chosen& chosen);

    // The picked object
    QString value(const QString& parameter) const;
    bool isOn(const QString& parameter) const;
    void modify(const ParamMap& values) const;
    bool isContour() const { return picked_.type.contains("CONTOUR"); }
    bool isVector() const { return picked_.type.contains("VECTOR"); }
    bool isTrack() const { return picked_.type.contains("PARTICLE TRACK"); }
    QString locations() const; // what decides which variables it can show
    QAction* addSwitch(QMenu& menu, const char* text, const QString& parameter) const;
    using ViewerPopupBase::addSwitch;

    void addSeparator(QMenu& menu);
    void addQuickEditItem(QMenu& menu);
    void addAnimateItem(QMenu& menu);
    void addShowParentItem(QMenu& menu);
    void addPlaneCentreItem(QMenu& menu);
    void addSurfaceMeshItem(QMenu& menu);
    void addProbeItem(QMenu& menu);
    void addReflectionItem(QMenu& menu);
    void createInstanceReflection();

    // ViewMenu.cpp
    void addHiddenObjectsMenu(QMenu& menu);
    static void addCopyCameraMenu(QMenu& menu, const QString& view);
    static void addDeformationMenu(QMenu& menu);
    static void addClipMenu(QMenu& menu, const QString& view);

    // AppearanceMenus.cpp
    void addColourMenu(QMenu& menu);
    void addRangeItem(QMenu& menu);
    void addConstantColourMenu(QMenu& menu);
    void addColourMapMenu(QMenu& menu);
    ParamMap limitsFor(const QString& variable) const;
    void applyColourVariable(const QString& variable);
    void addRenderMenu(QMenu& menu);
    void addContourItems(QMenu& menu);
    void addSymbolMenu(QMenu& menu);
    void addVectorVariableMenu(QMenu& menu);
    void addSamplingMenu(QMenu& menu);
    void addNumberMenu(QMenu& menu);
    void addAveragingMenu(QMenu& menu);

    // InsertMenu.cpp
    void addInsertMenu(QMenu& menu);
    void addStreamlineItems(QMenu& menu);
    void addChartItems(QMenu& menu);
    ParamMap withLooks(ParamMap values, const QString& rangeParameter = "Range") const;
    ParamMap describePlane(int axis) const;
    std::optional<ParamMap> describePlot(const QString& type);
    std::optional<int> chooseAutoPlaneAxis() const;
    void insertOnPicked(const QString& type, ParamMap values);
    void insertOnAutoPlane(const QString& type);
    void drawStreamlines(const QString& variable);
    void createNewChart();

    PickData picked_;
    std::optional<QVector3D> pickPoint_;
    bool pickedIsDifference_ = false, monitorRunActive_ = false;

    VariableListUtilities variableLists_;
    QStringList recentlyHidden_; // paths, the latest first
    std::optional<QColor> customColour_;
    bool newPlotLocalRange_ = false, newPlotLighting_ = true, newPlotSpecular_ = false; // as last chosen for any object
};

// Asks which of several axes is meant; one alone is taken without a question.
std::optional<int> chooseAxis(const QString& title, const QString& question, const std::vector<int>& axes);
