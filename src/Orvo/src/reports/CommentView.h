#pragma once

#include "yol/GuiApplication/Workspaces.h"
#include "yol/GuiProxy/ParamMap.h"

class QLabel;
class QLineEdit;
class QSpinBox;
class QTextCharFormat;
class QTextEdit;
class QToolBar;

// The page "Comment Viewer": a heading and rich text for the report. What is typed waits in the engine's proxy and goes
// ahead of whatever is sent next, so typing never waits for the engine and no command overtakes it.
class CommentView : public ObjectWorkspace {
    Q_OBJECT
  public:
    CommentView();

    void editComment(const QString& path); // an empty one closes the comment
    const QString& commentPath() const { return path_; }
    void startTyping();
    void sendCommentZAQ(); // what waits, now
    void updatePanels() override;

  private:
    QToolBar* createTools();
    void showComment(const ParamMap& comment);
    void takeEdit();
    void updateToolbarState(const QTextCharFormat& format);
    void changeFontSize(int points);
    void setTextColour();
    void insertLink();
    void leaveLink();
    void insertPicture();
    void loadComment();
    void saveComment();
    bool eventFilter(QObject* watched, QEvent* event) override;

    QLabel* title_;
    QLineEdit* heading_;
    QSpinBox* level_;
    QTextEdit* body_;
    QWidget* editor_;
    QToolBar* tools_;
    QString path_;
    ParamMap shown_; // as the engine has it, or will have
    bool isFilling_ = false, isWaiting_ = false;
};
