#pragma once

#include <QIcon>

namespace yol {

class TreeAndLeafReadModel;
class ZAQPath;

// How the nodes of a tree model look.
class TreePresentation {
  public:
    virtual ~TreePresentation() = default;

    // These two also serve for paths of the engine, without a model.
    virtual QIcon icon(const ZAQPath&, TreeAndLeafReadModel*) const = 0;
    virtual QString displayText(const ZAQPath&, TreeAndLeafReadModel*) const = 0;

    virtual QString descriptiveText(const ZAQPath&, TreeAndLeafReadModel&) const = 0; // behind the label
    virtual QString resultsFileText(const ZAQPath&, TreeAndLeafReadModel&) const = 0; // as a tool tip
    virtual QString itemStyle(const ZAQPath&, TreeAndLeafReadModel&) const = 0;       // a word for setStateFormat
    virtual bool isPrimaryBranch(const ZAQPath&) const = 0;                           // unfolded when it appears
};

} // namespace yol
