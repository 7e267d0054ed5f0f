#pragma once

#include "Orvo/src/widgets/PostHighlightWgt.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/LocatorSelectionDialog.h"

struct LocatorOptions {
    QStringList categories = {}; // of the objects to offer,
    QStringList types = {};      // and further types
    QStringList excluded = {};   // categories, types, names and paths
    QStringList entries = {};    // words that stand first in the list
    bool multiple = false;
    bool allowEmpty = false; // the list has an empty entry
    bool forPlot = false;    // a new object starts on the surface that the user has made last, or on an inlet
    bool highlights = true;  // false for what has no place in the view
    QString dialogTitle = "Location Selector";
};

// Names locations, or other objects. Its list and its tree dialog show what the engine has at that moment, and the view
// lights up the region that the user points at. A value that is not offered just now is kept, and marked as missing.
//
// It writes names; a path only for one of several objects that share their name.
class LocatorParamWgt : public ComboParamWgt {
    Q_OBJECT
  public:
    LocatorParamWgt(QWidget* parent, const QString& name, const LocatorOptions& options);

    LocatorOptions& options() { return options_; }                                     // refresh() shows a change
    void updateDomainList(const QString& domains) { domains_ = domains; }              // offers only what lies in these
    void setAllowedNames(const QStringList& namesOrPaths) { allowed_ = namesOrPaths; } // empty: all
    // For a value that several widgets share, as in "Case a:Hub,Case b:Hub": this one stands for the items with the
    // prefix. Unless that is required, a value without any prefixes stays so.
    void setPrefixFilter(const QString& prefix, bool isRequired);

    QStringList getOfferedPaths() const;
    void selectMultiple(); // the dialog

  protected:
    QString describe(const QString& value) const override;
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    Choices listChoices() const;
    QString ownPart(const QString& value) const;
    QString withOwnPart(const QString& part) const;

    LocatorOptions options_;
    QString domains_, prefix_;
    bool isPrefixRequired_ = false;
    QStringList allowed_;
    PostHighlightWgt highlighter_;
};

class DomainParamWgt : public LocatorParamWgt {
    Q_OBJECT
  public:
    DomainParamWgt(QWidget* parent, const QString& name);
};

// The objects in a tree of cases, domains and folders as the outline has it; the selected ones are lit up in the view.
// Its values are paths.
class PostLocatorSelectionDialog : public LocatorSelectionDialog {
    Q_OBJECT
  public:
    PostLocatorSelectionDialog(QWidget* parent, const QStringList& paths, const QStringList& selected, bool multiple,
                               const QString& domains = {});
    void done(int result) override;

  private:
    PostHighlightWgt highlighter_;
};

Row addDomains(const Rows& rows, const QString& name = "Domain List");
// Offers the locations in the form's domains, but not the edited object; the first of them at the start, unless the
// value may be empty.
Row addLocations(const Rows& rows, const QString& name, const QString& label, const LocatorOptions& options);
// An empty row takes its first entry: for a new object, and when a choice of the user brings it into sight.
Row startWithFirstLocation(const Row& row);
