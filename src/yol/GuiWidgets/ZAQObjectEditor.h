#pragma once

#include "yol/GuiWidgets/Form.h"
#include "yol/GuiWidgets/ZAQObjectWidget.h"

class QBoxLayout;
class QPushButton;
class QTabWidget;

struct EditorOptions {
    QString type = {};       // keyword of the objects that it edits
    QString parentPath = {}; // "/DATA READER" for a case
    ParamMap initial = {};   // where a new object differs from the defaults of its type
    QString action = {};     // sent with every Apply: ">export"
    bool applyRow = true;    // a dialog has its own buttons
    bool autoLegend = false; // an object that is given the colours of a variable gets the legend of its view
};

// Tabs of parameter widgets for one object at a time (see FormBuilder.h), and the buttons Apply, Reset and Default.
//
// It shows exactly what its object holds, and Apply sends only what differs from that. What the user has changed but
// not yet applied, or what the engine has refused, outlasts every update until another object is opened.
//
// In its states the key "" is the object, and a key such as "/OBJECT VIEW TRANSFORM" an object below it.
class ZAQObjectEditor : public ZAQObjectWidget {
    Q_OBJECT
  public:
    ZAQObjectEditor(QWidget* parent, const QString& name, const EditorOptions& options);

    // ---- The object

    void setPath(const QString& path); // the next update starts afresh
    void updateZAQFromPath(const QString& path);
    QString getPath() const; // an object without a name, or with its type as name, is "/TYPE"
    const QString& getType() const { return options_.type; }
    const QString& getName() const { return name_; }
    void setType(const QString& type); // these two keep what is typed: for an object that does not exist yet
    void setName(const QString& name);
    bool isStateApplied() const;                        // the object exists
    virtual bool isValidAfterReload() { return false; } // asked when it is gone; may turn to another one
    virtual void setSubObjSelected(const QString&) {}

    // ---- The values

    Values getValues() const { return {form_, {}}; }
    QString getValue(const QString& parameter) const;
    void setRegisteredValue(const QString& parameter, const QString& value); // ignores one that has no row
    ParamCollection getState() const;
    virtual bool hasUnappliedEdits() const;
    bool settleEdits() override;
    void setTouched(bool isTouched) { isTouched_ = isTouched; } // for changes outside of the form's rows
    virtual void setState(const ParamCollection& state) { form_.setState(state); }
    virtual void getDefaultState(ParamMap& state); // of a new object
    virtual void setDefaultGuiState() {}           // after the defaults were filled in
    bool isReadyToApply() override;                // tells the user when it is not
    void applyState() override;                    // when it is
    void apply();                                  // both, as the button does
    void stopApplying();                           // the user has: the next update shows what the object holds again
    void resetState();
    void defaultState();
    void setAction(const QString& text) { options_.action = text; }

    // ---- The look

    Form& getForm() { return form_; }
    void addPanel(ParamPanel* panel, const QString& title);
    QTabWidget* getTabs() const { return tabs_; }
    void startTyping();                           // in the first field
    void setCaptionText(const QString& richText); // in place of the type and the name
    void setCaptionEnabled(bool isEnabled);
    void showResetButton(bool isShown);
    QPushButton* getApplyButton() const { return apply_; }
    QPushButton* getResetButton() const { return reset_; }
    QPushButton* getDefaultButton() const { return default_; }
    QPushButton* getExtraButton() const { return extra_; } // hidden until an editor gives it a task
    QPushButton* addButton(const QString& text);           // at the end of the row

  Q_SIGNALS:
    void updatedZAQ();                          // the widgets were filled
    void newObjectApplied(const QString& path); // and the engine has it
    void legendWanted(const QString& path);     // with autoLegend: it is new, or has other colours

  protected:
    void doUpdateZAQ() override;
    virtual void updateAction() {} // before every Apply
    // Sends those of the values that differ from the object's.
    virtual void applyState(ParamCollection& state, QStringList& deletedPaths);
    virtual bool isRefused() const; // has the engine left the object as it was?
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool isNext) override;

    static ParamMap defaultsOf(const QString& type); // in the units that editors show

  private:
    ParamCollection readDefaults() const;
    ParamCollection readObject() const;
    void addEdits(ParamCollection& state) const;
    ParamCollection changesIn(const ParamCollection& state) const;
    void pathChanged();
    void bringIntoSight(ParamWgt* widget);

    EditorOptions options_;
    QString name_, captionText_;
    Form form_;
    ParamCollection held_; // by the object, when it was last read
    ParamCollection sent_; // since then
    bool startsAfresh_ = true;
    bool isStopped_ = false; // what was sent
    bool isTouched_ = false; // by the user, since all was applied

    QLabel* caption_;
    QTabWidget* tabs_;
    QWidget* buttonRow_;
    QPushButton *apply_, *extra_, *reset_, *default_;
};
