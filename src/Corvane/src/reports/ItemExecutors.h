#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > table load=flows.csv, name=Flows           formats STATE, CSV
// > table save=flows.html, name=Flows          formats STATE, HTML, CSV, TEXT
//
// Without `format` the extension tells it. Tables from a state never replace others: they get a number.
class TableExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > comment load=notes.html, name=Notes        as "table"; formats STATE, HTML, TEXT both ways
class CommentExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol
