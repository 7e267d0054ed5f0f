#pragma once

#include "yol/GuiWidgets/Containers.h"

class Form;

// What a rule sees: the current values of the rows of one object, and behind them those of the edited object.
class Values {
  public:
    Values(const Form& form, const QString& path) : form_(&form), path_(path) {}

    QString operator[](const QString& name) const; // empty when the form has no such row
    bool isOn(const QString& name) const;
    ParamWgt* widget(const QString& name) const;
    void set(const QString& name, const QString& value) const;
    bool isEdit() const; // the rule runs because the user has changed something
    // Values that an object has not had yet: it is new, or "Default" was pressed. Each such start has a number of its
    // own; 0 while the form shows what its object holds.
    int freshStart() const;
    QString objectPath() const;

  private:
    const Form* form_;
    QString path_;
};

// The pages of an editor or dialog, and the rules that tie their rows together. Rules depend on the current values
// alone, and all of them run after every change.
class Form : public QObject {
    Q_OBJECT
  public:
    explicit Form(QObject* parent = nullptr) : QObject(parent) {}

    void addPanel(ParamWgtContainer* panel);
    void addRule(std::function<void()> rule) { rules_.push_back(std::move(rule)); }
    void update(); // runs the rules; needed only when something else than a value has changed

    ParamWgt* find(const QString& name, const QString& path = {}) const;
    std::vector<ParamWgt*> findProblems() const;
    ParamWgt* findProblem() const; // the first of them
    void setState(const ParamCollection& state);
    void getState(ParamCollection& state, QStringList& deletedPaths) const;
    ParamCollection getNullState() const;

    void setObjectPath(const QString& path) { objectPath_ = path; }
    const QString& getObjectPath() const { return objectPath_; }
    bool isEdit() const { return isEdit_; }

    void startAfresh() { freshStart_ = ++starts_; }
    void followObject() { freshStart_ = 0; }
    int getFreshStart() const { return freshStart_; }

  Q_SIGNALS:
    void edited(ParamWgt* widget); // by the user

  private:
    void handleChange(ParamWgt* widget, bool byUser);

    std::vector<ParamWgtContainer*> panels_;
    std::vector<std::function<void()>> rules_;
    QString objectPath_;
    int starts_ = 1, freshStart_ = 1;
    bool isFilled_ = false, isBusy_ = false, isEdit_ = false, hasChanged_ = false;
};
