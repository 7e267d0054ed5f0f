#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > report save, format=HTML, option=auto, generatemode=overwrite, outdir=/data, name=pump
// > report showitem=Table 1, /REPORT/MESH STATISTICS OPTIONS      or hideitem
// > report updatelist
// > report refreshgenerated=PLACEHOLDERS
// > report loadtemplate=Generic Report, generatemode=append
// > report settemplate=FILE                                       or deletetemplate=NAME
// > report updatetemplate=OLD NAME|NAME|"description"|"keywords"|Session
//
// Of several commands the first in this order runs. `option` is a template to run before saving: a file, a name or
// "auto". Format and path that aren't given are those of /REPORT/PUBLISH.
class ReportExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol
