/*
 * Copies an object by describing it as command text and running that text, so that the copy is
 * made as any object of a text is. CopyExecutor turns names into paths and refuses unfit targets,
 * obtainCopyZAQ checks both paths against the model and walks the tree below the original, and
 * processZAQ makes the objects. The text is complete before it runs, so the walk can't meet parts
 * of the copy.
 */
#include "yol/ZAQCore/ZAQCopyImpl.h"

#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

// Keeps nothing: each question looks its path up again, and a path without an object gives an
// empty answer. The using lines keep the overloads of the base class visible, which the overrides
// would hide.
class DatabaseModel : public TreeAndLeafReadModel {
  public:
    using TreeAndLeafReadModel::getParameterValue;
    using TreeAndLeafReadModel::hasParameter;

    bool hasObject(const ZAQPath& path) const override { return find(path); }
    void getChildObjectPaths(const ZAQPath& path, Paths& out) override {
        for (const ZAQObject* child : ObjectDB::instance()->getChildren(path.getFullPath()))
            out.emplace_back(child->getPath());
    }
    bool hasParameter(const ZAQPath& path, const std::string& name) override {
        const ZAQObject* object = find(path);
        return object && object->hasParam(name);
    }
    std::string getParameterValue(const ZAQPath& path, const std::string& name) override {
        const ZAQObject* object = find(path);
        return object ? object->getValue(name) : "";
    }
    void getParameterNames(const ZAQPath& path, Names& out) override {
        if (const ZAQObject* object = find(path))
            object->visitParameters([&](const ParameterFacets& facets, const std::string&) {
                // Internal parameters stay out of the names, and so out of the copy.
                if (facets.internal != ParameterFacets::Internal::yes)
                    out.push_back(facets.name);
            });
    }

  private:
    static ZAQObject* find(const ZAQPath& path) { return ObjectDB::instance()->getObjectByPath(path.getFullPath()); }
};

// Goes depth first, the parameters of an object before its children. The object itself isn't
// pushed; the caller has opened it.
void writeContents(TreeAndLeafReadModel& model, const ZAQPath& from, ZAQBuilder& text) {
    TreeAndLeafReadModel::Names names;
    model.getParameterNames(from, names);
    for (const std::string& name : names)
        text.addParam(name, model.getParameterValue(from, name));
    TreeAndLeafReadModel::Paths children;
    model.getChildObjectPaths(from, children);
    for (const ZAQPath& child : children) {
        text.pushObject(child.getLastType(), child.isSingleton() ? "" : child.getLastName());
        writeContents(model, child, text);
        text.popObject();
    }
}

} // namespace

std::unique_ptr<TreeAndLeafReadModel> ZAQCoreTreeAndLeafModel::create() {
    return std::make_unique<DatabaseModel>();
}

std::string ZAQCopyImpl::obtainCopyZAQ(const Names& tokens, TreeAndLeafReadModel& model) {
    const ActionOptions options(tokens, {"from", "to"});
    const ZAQPath from(options.get("from")), to(options.get("to"));
    if (from.empty() || to.empty())
        throw zaq::invalid(UserMsg("Action Parameter is empty"));
    if (!model.hasObject(from))
        throw data::notFound(UserMsg("'%1' cannot be copied: it does not exist.").arg(from.getFullPath()));
    // Refuses a target that is the original or lies below it, as from=/PLANE:Plane 1 with a target
    // inside Plane 1.
    if (from == to || ZAQPath::isParent(to, from))
        throw zaq::invalid(UserMsg("'%1' cannot be copied into itself.").arg(from.getFullPath()));
    // The builder starts at the target path, so the copy takes its name from there, while its
    // children keep theirs.
    ZAQBuilder text(to.getFullPath());
    writeContents(model, from, text);
    return text.getZAQ();
}

// Objects may be given by name, too: the copy then stands beside the original.
void CopyExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"from", "to"});
    std::string from = options.get("from"), to = options.get("to");
    // If nothing has this name, the checks below are skipped and obtainCopyZAQ reports the missing
    // object.
    if (const ZAQObject* original = findNamedObject(from)) {
        from = original->getPath();
        // For /PLANE:Plane 1, the target "Plane 2" becomes /PLANE:Plane 2. A target with a slash
        // or a colon is taken as a path.
        if (!to.empty() && to.find_first_of("/:") == std::string::npos)
            to = original->getParentPath() + "/" + original->getType() + ":" + to;
        // Without this test the text would set the parameters of the existing object instead of
        // making a new one.
        if (findNamedObject(to))
            throw zaq::invalid(UserMsg("'%1' cannot be copied to '%2': that exists already.").arg(from).arg(to));
        if (!to.empty() && !isUsersOwn(to)) // nobody could delete it
            throw zaq::invalid(UserMsg("Parts of the results and of the program cannot be copied: '%1'.").arg(from));
    }
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    core.processZAQ(
        ZAQCopyImpl::obtainCopyZAQ({tokens.front(), "from=" + from, "to=" + to}, *ZAQCoreTreeAndLeafModel::create()),
        zaqUpdateNormal);
}

} // namespace yol
