#pragma once

#include <QDialog>

class QLineEdit;
class QTextBrowser;

// A text to read, search and save. Of a page with links, the search goes on through all pages beside and below it.
class BrowserDialog : public QDialog {
    Q_OBJECT
  public:
    explicit BrowserDialog(QWidget* parent = nullptr);
    static void viewText(const QString& text, const QString& title); // modal

    void setText(const QString& text);                               // HTML when it begins with "<"
    void showFile(const QString& page, const QString& heading = {}); // whose links can be followed
    void startSearch();

  private:
    void findNext();
    bool findOnPage(bool fromStart);
    QStringList pagesToSearch() const; // after the one that is shown, which comes last
    void save();

    QTextBrowser* view_;
    QLineEdit* search_;
    QString folder_; // of the pages; empty for a text alone
};
