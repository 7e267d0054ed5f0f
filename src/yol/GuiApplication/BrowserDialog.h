#pragma once

#include <QDialog>

class QLineEdit;
class QTextBrowser;

// A text to read, search and save.
class BrowserDialog : public QDialog {
    Q_OBJECT
  public:
    explicit BrowserDialog(QWidget* parent = nullptr);
    static void viewText(const QString& text, const QString& title); // modal

    void setText(const QString& text);                               // HTML when it begins with "<"
    void showFile(const QString& page, const QString& heading = {}); // whose links can be followed

  private:
    void findNext();
    void save();

    QTextBrowser* view_;
    QLineEdit* search_;
};
