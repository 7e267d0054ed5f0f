#pragma once

#include "yol/GuiTrees/ZAQTreeWgt.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <QDialog>

// The engine's variables in folders: by category, group, phase, the object that they belong to, and their vector.
// Its signals carry the paths of the objects.
class VariableSelector : public ZAQTreeWgt {
    Q_OBJECT
  public:
    VariableSelector(QWidget* parent, const QString& name, bool withActions);

    void setVariablePaths(const QStringList& paths); // from now on just these
    QString getSelectedVariable() const;             // empty for a folder
    void selectVariable(const QString& path);

    void newObject() override;
    void editObject() override;
    void editObjectInCommandEditor() override;
    void duplicateObject() override;
    void deleteObject() override;

  Q_SIGNALS:
    void objectSelected(const QString& path); // for its editor
    void objectSelectedForZAQ(const QString& path);
    void newObjectRequested(const QString& path);
    void variableDeleted(const QString& path);

  protected:
    void doUpdateZAQ() override;

  private:
    void addActions();
    void addTreeObject(const QString& item, QStringSet& grownFolders);
    void removeTreeObject(QString item);

    std::optional<QStringList> explicitPaths_;
    QStringMap items_; // by the path of the variable
};

class DecoratedVariableSelector : public QDialog {
    Q_OBJECT
  public:
    // Lets the user choose among the paths. The name of the variable; empty when the user cancels.
    static QString chooseVariable(QWidget* parent, const QStringList& paths, const QString& current = {});

  private:
    explicit DecoratedVariableSelector(QWidget* parent);
    VariableSelector* tree_;
};
