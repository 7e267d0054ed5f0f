#pragma once

#include <QListWidget>

// A column of blocks, each a picture beside a bold title above a description. A click picks one, a double click
// selects it.
class BlockView : public QListWidget {
    Q_OBJECT
  public:
    explicit BlockView(QWidget* parent = nullptr);

    void addItem(const QString& name, const QString& description, const QIcon& picture); // once for each name
    QString getSelectedItemName() const;                                                 // empty while none is picked

  Q_SIGNALS:
    void itemPicked(const QString& name);
    void itemSelected(const QString& name);
};
