#pragma once

#include "Orvo/src/turbo/TurboMacroText.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

// The page of one turbo plot or chart: a form for several objects of the engine, which Apply writes together.
//
// In its states the key "" is the main object, and other keys are paths. What the user has typed stays until the engine
// has another value for it.
class TurboPlotPanel : public ZAQObjectEditor {
    Q_OBJECT
  public:
    virtual void showPlot() = 0; // brings its view or chart to the front
    virtual void resetPlot();    // other results are coming
    bool hasUnappliedEdits() const override;
    bool isReadyToApply() override;

  protected:
    TurboPlotPanel(QWidget* parent, const QString& title, const QString& mainObject);

    virtual ParamCollection readState() = 0;
    virtual bool execute(ParamCollection state) = 0; // false when the engine has refused something
    void showHeld(const ParamCollection& values);    // what the user hasn't typed

    const Rows& rows() const { return rows_; }
    static ParamMap readObject(const QString& path); // the defaults of its type while it does not exist

    void doUpdateZAQ() override;
    void applyState(ParamCollection& state, QStringList&) override;
    bool isRefused() const override { return hasUnappliedEdits(); }

  private:
    Rows rows_;
    ParamCollection lastRead_;
    ParamCollection settled_; // what was read or applied last
};

// ---- Groups of rows that several panels have

inline const QString averagingMode = "Circumferential Average Mode",
                     averagingSamples = "Maximum Number of Sampling Points";
void addAveraging(const Rows& rows, const Choices& modes = {"None", "Length", "Area", "Mass"});
// "Pressure" and "Area" for "Pressure ACA on Line 1"; the name itself and "None" for a variable that is no average
// there.
QStringPair splitAveragedVariable(const QString& variable, const QString& location);
