/*
 * Turns the engine's answers to a fixed list of questions into the outline's tree of cases,
 * domains and the objects below them. The constructor works from the top down, because add drops a
 * node whose parent isn't there yet. Nodes lie in one vector and refer to each other by index, and
 * two hashes lead from a path or an object to such an index.
 */
#include "Orvo/src/outline/CaseNodes.h"

#include "Orvo/src/base/Names.h"
#include "Orvo/src/outline/OutlineTypes.h"

using namespace QStringUtils;

namespace yol {

namespace {

// The answers come in the order of this list, and answer() turns a question into its position
// here. A question used in the constructor but absent from the list would lead past the end of the
// answers.
const std::vector<QStringList> questions = {
    {"forall", "Case Name"},  {"forall", "Domain List"},       {"category", "res-user-surface"},
    {"category", "region"},   {"paths", "CASE COMPARISON"},    {"paths", "CASE"},
    {"paths", "DOMAIN"},      {"paths", "PARTICLE CLOUD"},     {"paths", "RES PARTICLE TRACK"},
    {"paths", "RES SURFACE"}, {"paths", "COMPOSITE"},          {"paths", "PRIMITIVE2D"},
    {"paths", "PRIMITIVE3D"}, {"paths", "COMPOSITE PERIODIC"}, {"paths", "COMPOSITE INTER BLOCK"},
    {"paths", "BOUNDARY"},    {"paths", "SUBDOMAIN"},
};

// Without a slash lastIndexOf gives -1, so the whole text is returned.
QString lastComponent(const QString& path) {
    return path.mid(path.lastIndexOf('/') + 1);
}

} // namespace

FromAnswers<CaseNodes> CaseNodes::followEngine() {
    return {questions, [](const auto& answers) { return CaseNodes(answers); }};
}

CaseNodes::CaseNodes(const std::vector<EngineInterface::Records>& answers) {
    const auto answer = [&](const QStringList& question) -> const EngineInterface::Records& {
        return answers[static_cast<std::size_t>(std::ranges::find(questions, question) - questions.begin())];
    };
    const auto valuesOf = [&](const char* parameter) {
        QHash<QString, QString> values;
        // QStringList::value gives an empty string where a record is too short, instead of
        // failing.
        for (const QStringList& record : answer({"forall", parameter}))
            values[record.value(0)] = record.value(1);
        return values;
    };
    const QHash<QString, QString> caseNames = valuesOf("Case Name"), domains = valuesOf("Domain List");

    const QString root = "/" + folders::cases;
    // The root is entered by hand, since add needs a parent. It is its own parent, so a walk
    // upwards has to stop at index 0.
    nodes_.push_back({root.toStdString(), {}, 0});
    byPath_[root] = 0;
    for (const QStringList& comparison : answer({"paths", "CASE COMPARISON"}))
        add(root, "CASE COMPARISON:Case Comparison", comparison.value(0));
    QStringVector cases;
    for (const QStringList& record : answer({"paths", "CASE"}))
        cases.push_back(record.value(0));
    // Makes the order of cases independent of the order in the answer.
    std::ranges::sort(cases);
    for (const QString& path : cases)
        add(root, lastComponent(path), path);

    // An object lies below its case or names it.
    const auto addObjects = [&](const char* type, const QString& folder) {
        for (const QStringList& record : answer({"paths", type})) {
            const QString object = record.value(0);
            // A path that begins with the case prefix names its case up to the next slash: the
            // prefix followed by "duct/x" gives "duct". For other objects the parameter "Case
            // Name" decides. If that is missing too, the name is empty and add finds no such case.
            const QString caseName = object.startsWith(paths::casePrefix)
                                         ? object.mid(paths::casePrefix.size()).section('/', 0, 0)
                                         : caseNames.value(object);
            const QString node = root + "/CASE:" + caseName;
            // "DOMAIN" is a signal here and not a piece of path: the object goes under each domain
            // in its "Domain List". With two domains it gets two nodes.
            if (folder != "DOMAIN")
                add(node + folder, lastComponent(object), object);
            else
                for (const QString& domain : splitValue(domains.value(object)))
                    add(node + "/DOMAIN:" + getNameFromPath(domain), lastComponent(object), object);
        }
    };
    const auto addFolder = [&](const QString& parent, const QString& name, std::initializer_list<const char*> types) {
        // Each case gets the folder, even one that has no object for it, and the folders must
        // exist before objects are put into them.
        for (const QString& path : cases)
            add(root + "/" + lastComponent(path) + parent, name);
        for (const char* type : types)
            addObjects(type, parent + "/" + name);
    };
    // Domains come before the boundaries and subdomains at the end, which are dropped if their
    // domain has no node.
    for (const char* type : {"DOMAIN", "PARTICLE CLOUD", "RES PARTICLE TRACK"})
        addObjects(type, "");
    if (!answer({"category", "res-user-surface"}).empty())
        addFolder("", folders::caseLocations, {"RES SURFACE"});
    if (!answer({"category", "region"}).empty())
        addFolder("", folders::meshRegions, {"COMPOSITE", "PRIMITIVE2D", "PRIMITIVE3D"});
    // Lies within the folder for mesh regions, so it appears only where the step above has made
    // that one.
    if (!answer({"paths", "COMPOSITE PERIODIC"}).empty())
        addFolder("/" + folders::meshRegions, folders::periodicRegions, {"COMPOSITE PERIODIC"});
    if (!answer({"paths", "COMPOSITE INTER BLOCK"}).empty())
        addFolder("/" + folders::meshRegions, folders::interBlockRegions, {"COMPOSITE INTER BLOCK"});
    for (const char* type : {"BOUNDARY", "SUBDOMAIN"})
        addObjects(type, "DOMAIN");
}

// Nothing without the parent, nor twice.
void CaseNodes::add(const QString& parentPath, const QString& component, const QString& object) {
    // Spelled by pathText like the keys that are stored below, so that both match.
    const auto parent = byPath_.constFind(pathText(parentPath.toStdString()));
    if (parent == byPath_.cend())
        return;
    const std::size_t above = *parent, number = nodes_.size();
    // A copy, because push_back may move the nodes and leave a reference dangling. Indices stay
    // valid.
    ZAQPath path = nodes_[above].path;
    path.push_back(component.toStdString());
    if (const QString text = pathText(path); !byPath_.contains(text))
        byPath_[text] = number;
    else
        return;
    nodes_.push_back({path, object, above});
    nodes_[above].children.push_back(number);
    // A later node of the same object replaces the earlier one in this hash, while both stay in
    // the tree. Folders have no object and are found by path only.
    if (!object.isEmpty())
        byObject_[object] = number;
}

} // namespace yol
