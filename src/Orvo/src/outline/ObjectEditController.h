#pragma once

#include "yol/GuiProxy/ParamMap.h"
#include "yol/GuiWidgets/ObjectEditControllerBase.h"

// Decides which editor serves an object, and what else happens when one is opened: tables and comments show beside the
// 3-D view, a view becomes the current one, a new object becomes visible.
class ObjectEditController : public ObjectEditControllerBase {
    Q_OBJECT
  public:
    void editObject(const QString& path, bool isNew) override;
    // Values for the editors of new objects, until they are set to none again.
    void setSettingsForNewObjects(const ParamMap& settings) { settings_ = settings; }

  Q_SIGNALS:
    void editOnNextUpdate(const QString& path);
    void selectOnNextUpdate(const QString& path);

  protected:
    QString getObjectForEdit(const QString& path) override;
    ZAQObjectEditor* createEditor(const QString& type, const QString& name) override;
    void addAutoLegend(const QString& path) override;
    void setInitialGuiStateForNewObject() override;

  private:
    ParamMap settings_;
};
