#pragma once

#include "Orvo/src/outline/CaseNodes.h"
#include "yol/AbstractDataModels/TreeModelAdaptorBase.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <QSet>

namespace yol {

// The engine's objects as the outline groups them: "/Cases/CASE:Case duct/DOMAIN:Duct",
// "/User Locations and Plots/PLANE:Plane 1". A folder is a component without a colon.
//
// Nodes can be translated to objects and back once they have been listed. Listing the root looks at the engine anew.
class PostMainTreeModel : public TreeModelAdaptorBase {
  public:
    explicit PostMainTreeModel(refcnt_ptr<TreeAndLeafReadModel> engineObjects);

    static constexpr const char* noObject = "/EMPTY PATH"; // what a folder stands for

    using TreeModelAdaptorBase::getParameterValue;
    using TreeModelAdaptorBase::hasParameter;

    // The view whose visible and local objects and whose legend are meant: a name or a path. False when nothing
    // changes.
    bool setCurrentView(const QString& view);

    void getChildObjectPaths(const ZAQPath&, Paths& out) override;
    std::size_t fingerprint(const ZAQPath&) override;
    // "Visibility" tells whether an object is shown, or a report item included.
    bool hasParameter(const ZAQPath&, const std::string& name) override;
    std::string getParameterValue(const ZAQPath&, const std::string& name) override;
    ZAQPath intToExtObjectPath(const ZAQPath&) const override;
    ZAQPath extToIntObjectPath(const ZAQPath&) const override;

    // Is the check box of this node about the report?
    bool isReportEntry(const ZAQPath&) const;

  private:
    class Listing;

    using Values = QHash<QString, QString>; // by object

    // A parameter of all objects at once, for a question per object would take too long.
    const Values& valuesOf(const QString& parameter);
    QString valueOf(const QString& object, const QString& parameter) { return valuesOf(parameter).value(object); }
    const QSet<QString>& listOf(const QString& owner, const QString& parameter);
    const QSet<QString>& visibleObjects() { return listOf("/VIEW:" + currentView_, "Object Visibility List"); }
    bool isLocalObjectOfView(const QString& object, const QString& view);
    bool isShownInView(const QString& object);
    bool isVisible(const ZAQPath&);

    QString currentView_ = "View 1";
    QStringVector views_;
    FromAnswers<CaseNodes> caseNodeSource_;
    const CaseNodes* caseNodes_ = nullptr;
    QHash<QString, QString> treeToEngine_, engineToTree_; // of all other nodes
    std::map<QString, FromAnswers<Values>> valueSources_;
    std::map<QString, const Values*> values_;
    std::map<QStringPair, std::pair<QString, QSet<QString>>> lists_; // with the texts that hold them
    std::map<QStringPair, const QSet<QString>*> currentLists_;
};

} // namespace yol
