#pragma once

#include "yol/GuiTrees/TreePresentation.h"

class ZAQTreeAdaptor;

namespace yol {

// Labels, icons and styles of the outline and of the list of expressions.
class PostTreePresentation : public TreePresentation {
  public:
    static const PostTreePresentation& instance();
    static void addStateFormats(ZAQTreeAdaptor& tree); // for the words of itemStyle

    QIcon icon(const ZAQPath&, TreeAndLeafReadModel*) const override;
    QString displayText(const ZAQPath&, TreeAndLeafReadModel*) const override;
    QString descriptiveText(const ZAQPath&, TreeAndLeafReadModel&) const override;
    QString resultsFileText(const ZAQPath&, TreeAndLeafReadModel&) const override;
    QString itemStyle(const ZAQPath&, TreeAndLeafReadModel&) const override;
    bool isPrimaryBranch(const ZAQPath&) const override;
};

} // namespace yol
