#pragma once

#include <QString>

// A second base for widgets that have a help page. F1 shows the page of the nearest one around the focus.
class HelpLink {
  public:
    explicit HelpLink(QString id = {}) : helpId_(std::move(id)) {}
    virtual ~HelpLink() = default;

    void setHelpId(const QString& id) { helpId_ = id; }
    virtual QString getHelpId() const { return helpId_; }

  private:
    QString helpId_;
};
