#pragma once

#include "yol/GuiTrees/ZAQTreeWgt.h"
#include "yol/GuiUtilities/QStringUtils.h"

// A tree of some objects of the engine with all that lies below them.
class PostSelector : public ZAQTreeWgt {
    Q_OBJECT
  public:
    PostSelector(QWidget* parent, const QString& name, const QStringList& standardActions);

    // Adds and removes items until they agree with the engine. False when they did so already.
    bool refreshTreeObjects();
    virtual void clearTreeObjects();

    void editObjectInCommandEditor() override;

  Q_SIGNALS:
    void objectSelectedForZAQ(const QString& path);

  protected:
    virtual QStringSet getRootObjects() = 0;
    virtual QString objectPathForItem(const QString& item) const { return "/" + item.section('/', -1); }
    virtual bool addTreeObject(const QString& path) { return addObject(path); }
    virtual void removeTreeObject(const QString& path) { deleteItem(path); }

  private:
    QStringSet shownObjects_;
};
