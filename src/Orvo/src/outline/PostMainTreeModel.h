#pragma once

#include "yol/AbstractDataModels/TreeModelAdaptorBase.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <QHash>
#include <QSet>

namespace yol {

// The engine's objects as the outline groups them: "/Cases/CASE:Case duct/DOMAIN:Duct",
// "/User Locations and Plots/PLANE:Plane 1". A folder is a component without a colon.
//
// Nodes can be translated to objects and back once they have been listed. Listing the root forgets all that was read.
class PostMainTreeModel : public TreeModelAdaptorBase {
  public:
    static constexpr const char* noObject = "/EMPTY PATH"; // what a folder stands for

    using TreeModelAdaptorBase::getParameterValue;
    using TreeModelAdaptorBase::hasParameter;
    using TreeModelAdaptorBase::TreeModelAdaptorBase;

    // The view whose visible and local objects and whose legend are meant: a name or a path. False when nothing
    // changes.
    bool setCurrentView(const QString& view);

    void getChildObjectPaths(const ZAQPath&, Paths& out) override;
    // "Visibility" tells whether an object is shown, or a report item included.
    bool hasParameter(const ZAQPath&, const std::string& name) override;
    std::string getParameterValue(const ZAQPath&, const std::string& name) override;
    ZAQPath intToExtObjectPath(const ZAQPath&) const override;
    ZAQPath extToIntObjectPath(const ZAQPath&) const override;

    // Is the check box of this node about the report?
    bool isReportEntry(const ZAQPath&) const;

  private:
    class Listing;

    // A parameter of all objects at once, for a question per object would take too long.
    QString valueOf(const QString& object, const QString& parameter);
    bool isListed(const QString& object, const QString& owner, const QString& list);
    bool isLocalObjectOfView(const QString& object, const QString& view);
    bool isShownInView(const QString& object);
    bool isVisible(const ZAQPath&);

    QString currentView_ = "View 1";
    QHash<QString, QString> treeToEngine_, engineToTree_;
    std::map<QString, QStringMap> values_;
    std::map<QStringPair, QStringSet> lists_;
    QStringVector views_;
};

} // namespace yol
