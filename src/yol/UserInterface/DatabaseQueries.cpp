/*
 * Answers requests about the object database, with request and answer both passed as plain text. A
 * request is split at tabs into an operation and its arguments; the operation is looked up in a
 * table of functions, which write their results as records of tab-separated fields, one record to
 * a line. Most functions pass the question on to the core or the object database and need no state
 * here. The exception is the numbering of answers: it remembers each request it was asked about,
 * so that a caller can tell whether an earlier answer may be out of date.
 */
#include "yol/UserInterface/DatabaseQueries.h"

#include "yol/Error/Escapes.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Units/UnitsType.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ResultParameters.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <chrono>

namespace yol {

namespace {

// A list of records as it travels.
class Records {
  public:
    // Each field is escaped before the separators are added, so the tabs and line ends written
    // here stay plain. Fields must come in a fixed order for each operation, because they carry no
    // names.
    void add(std::initializer_list<std::string_view> fields) {
        bool isFirst = true;
        for (const std::string_view field : fields) {
            // The exchange yields the old value and clears the flag, so a tab precedes every field
            // but the first.
            if (!std::exchange(isFirst, false))
                text_ += '\t';
            text_ += withEscapes(field);
        }
        text_ += '\n';
    }
    void addAll(const ParamMap& parameters) {
        for (const auto& [name, value] : parameters)
            add({name, value});
    }
    void addAll(const Names& names) {
        for (const std::string& name : names)
            add({name});
    }
    void addTruth(bool truth) { add({truth ? "1" : "0"}); }
    const std::string& text() const { return text_; }

  private:
    std::string text_;
};

// The fields of a request; those that were left out read as empty.
class Arguments {
  public:
    // The request is split first and unescaped afterwards, so a tab that was escaped inside a
    // field doesn't divide it. At the last field end is npos, and substr cuts the excessive length
    // at the end of the text. An empty request still gives one empty field.
    explicit Arguments(const std::string& request) {
        std::size_t begin = 0;
        for (std::size_t end = 0; end != std::string::npos; begin = end + 1) {
            end = request.find('\t', begin);
            fields_.push_back(withoutEscapes(request.substr(begin, end - begin)));
        }
    }
    const std::string& operator[](std::size_t index) const {
        // It is static because a reference to it is returned and must outlive the call.
        static const std::string none;
        return index < fields_.size() ? fields_[index] : none;
    }
    std::size_t size() const { return fields_.size(); }
    int units(std::size_t index) const {
        // The preferred units are set beforehand and remain the result if toNumber leaves the
        // variable untouched.
        int type = PREFERRED;
        StringUtilities::toNumber((*this)[index], type);
        return type;
    }

  private:
    Names fields_;
};

const ZAQCoreAPI& core() {
    return *ZAQCoreAPI::instance();
}
const ObjectDB& objects() {
    return *ObjectDB::instance();
}

// A missing object gives an empty list, so the caller gets the same empty answer as for an object
// without parameters.
ParamMap parametersOf(const ZAQObject* object, int units, bool areInternal) {
    if (!object)
        return {};
    return areInternal ? object->getInternalParams(units) : object->getParams(units);
}

// A missing object gives an empty value. The operations still write it as a record, so the answer
// is then a single line end.
std::string valueOf(const ZAQObject* object, const std::string& parameter) {
    return object ? object->getValueInUnits(parameter, PREFERRED) : "";
}

// Writes path, name and value for each parameter, an object before its children. A missing object
// adds nothing.
void addTree(const ZAQObject* object, int units, bool withChildren, Records& records) {
    if (!object)
        return;
    const ParamMap parameters = object->getParams(units);
    // Without this record an object that has no parameters would be absent from the tree.
    if (parameters.empty())
        records.add({object->getPath(), "", ""});
    for (const auto& [name, value] : parameters)
        records.add({object->getPath(), name, value});
    if (withChildren)
        for (const ZAQObject* child : object->getChildObjects())
            addTree(child, units, true, records);
}

// What the name means where an object of the kind is asked for, or the one that lies below a place in the tree.
const ZAQObject* findByName(const std::string& name, const std::string& scope, const std::string& kind) {
    if (scope.empty())
        return findNamedObject(name, {kind});
    // Several objects can share a name, so the first one below the scope that fits the kind is
    // taken. An empty kind accepts any object.
    for (const ZAQObject* object : objects().getAllObjectsByName(name))
        if (ZAQPath::isParent(object->getPath(), scope) && (kind.empty() || object->isA(kind)))
            return object;
    return nullptr;
}

// By their names the window knows variables and colour maps; a plot may be called like its variable.
const ZAQObject* findListed(const std::string& name) {
    const ZAQObject* object = findNamedObject(name, {"variable, colourmap"});
    return object ? object : findNamedObject(name);
}

// What the answer to one of the long lists is made from, and nothing of the single objects. False for other requests,
// for numbers, whose texts follow the units too, and for what is found only when somebody asks.
bool noteList(const Arguments& request) {
    // These refer to fields of the request, or to the shared empty text if the name was left out,
    // so they are valid for the whole call.
    const std::string &operation = request[0], &name = request[1];
    if (operation != "paths" && operation != "category" && operation != "forall")
        return false;
    for (const std::string& type : TypeDefinitions::instance().getTypes()) {
        const auto definition = TypeDefinitions::instance().find(type);
        // The index stays -1 for the other two operations and for types that lack the parameter,
        // which leaves the pointer null.
        const int index = operation == "forall" ? definition->indexOf(name) : -1;
        const ParameterFacets* parameter =
            index < 0 ? nullptr : definition->parameters[static_cast<size_t>(index)].get();
        // One type with such a parameter is enough to give up the whole request. Notes already
        // made for earlier types do no harm, since an answer that isn't followed is renumbered at
        // each question.
        if (parameter && (parameter->isNumeric() || ResultParameters::get(*parameter)))
            return false;
        // The operation decides which types matter: "paths" takes the type of exactly that name,
        // "category" those that are of the given kind, and "forall" those that have the parameter.
        if (operation == "paths"      ? type == name
            : operation == "category" ? definition->isA(name)
                                      : parameter != nullptr)
            Reads::note(Reads::named("objects of type", type));
    }
    Reads::note(Reads::named("parameter of any", name));
    return true;
}

// Another number when the answer to the request may have changed. Of another engine it is another one too.
std::string versionOf(const std::string& request) {
    // A new entry isn't followed yet, so the first question about a request calculates a number
    // for it.
    struct Answer {
        Reads::Stamp madeFrom;
        bool isFollowed = false;
        std::int64_t version = 0;
    };
    static std::map<std::string, Answer> all;
    // Counting starts at the clock's ticks and not at 0, so a restarted engine doesn't begin with
    // the same numbers again. Each renewal adds one, so no two renewals in a run share a number.
    static std::int64_t last = std::chrono::system_clock::now().time_since_epoch().count();
    Answer& answer = all[request];
    // A request that noteList can't follow gets a new number each time, so "names" always appears
    // changed. A followed one, such as "paths", keeps its number until something it noted has
    // changed.
    if (answer.madeFrom.isOutdated() || !answer.isFollowed) {
        // It has to exist before noteList runs, because the notes made there belong to the stamp
        // of this answer.
        const Reads::Calculation reading(answer.madeFrom);
        answer.isFollowed = noteList(Arguments(request));
        answer.version = ++last;
    }
    return std::to_string(answer.version);
}

using Operation = void (*)(const Arguments&, Records&);

const std::map<std::string, Operation>& operations() {
    // Field 0 is the operation itself, so arguments begin at 1, and one that was left out arrives
    // as an empty text. The functions capture nothing, which is what lets them be stored as plain
    // function pointers.
    static const std::map<std::string, Operation> all = {
        // Existence
        {"exists", [](const Arguments& a, Records& r) { r.addTruth(objects().hasObject(a[1])); }},
        {"existsname", [](const Arguments& a, Records& r) { r.addTruth(core().hasObject(a[1])); }},
        {"hasparam", [](const Arguments& a, Records& r) { r.addTruth(core().hasObjectGotParam(a[1], a[2])); }},
        {"known", [](const Arguments& a, Records& r) { r.addTruth(core().isParameterKnown(a[1], a[2])); }},
        // Values
        {"value", [](const Arguments& a, Records& r) { r.add({valueOf(core().getObjectByPath(a[1]), a[2])}); }},
        {"valuename", [](const Arguments& a, Records& r) { r.add({valueOf(findListed(a[1]), a[2])}); }},
        {"params", [](const Arguments& a,
                      Records& r) { r.addAll(parametersOf(core().getObjectByPath(a[1]), a.units(2), false)); }},
        {"paramsname",
         [](const Arguments& a, Records& r) { r.addAll(parametersOf(findListed(a[1]), a.units(2), false)); }},
        {"internal", [](const Arguments& a,
                        Records& r) { r.addAll(parametersOf(core().getObjectByPath(a[1]), a.units(2), true)); }},
        {"internalname",
         [](const Arguments& a, Records& r) { r.addAll(parametersOf(findListed(a[1]), a.units(2), true)); }},
        {"tree",
         [](const Arguments& a, Records& r) { addTree(core().getObjectByPath(a[1]), a.units(2), a[3] == "1", r); }},
        {"defaults", [](const Arguments& a, Records& r) { r.addAll(core().getParamsForObjectType(a[1], PREFERRED)); }},
        {"forall",
         [](const Arguments& a, Records& r) {
             for (const ZAQObject* object : objects().getObjectsWithParameter(a[1]))
                 r.add({object->getPath(), valueOf(object, a[1])});
         }},
        // Lists
        {"names", [](const Arguments& a, Records& r) { r.addAll(objects().getNamesByType(a[1])); }},
        {"paths", [](const Arguments& a, Records& r) { r.addAll(core().getObjectPathsByType(a[1])); }},
        {"under", [](const Arguments& a, Records& r) { r.addAll(core().getChildObjectNamesByType(a[2], a[1])); }},
        {"children",
         [](const Arguments& a, Records& r) {
             // The root is written "/" in a request but is an empty path for the database.
             for (const ZAQObject* child : objects().getChildren(a[1] == "/" ? "" : a[1]))
                 r.add({child->getPath()});
         }},
        {"category",
         [](const Arguments& a, Records& r) {
             for (const ZAQObject* object : core().getObjectsByCategory(a[1]))
                 r.add({object->getType(), object->getName(), object->getPath()});
         }},
        {"typesin", [](const Arguments& a, Records& r) { r.addAll(core().getTypesByCategory(a[1])); }},
        {"incategory",
         [](const Arguments& a, Records& r) {
             // The object found is tested against the category once more, and a name without an
             // object gives "0".
             const ZAQObject* object = findNamedObject(a[1], {a[2]});
             r.addTruth(object && object->isA(a[2]));
         }},
        {"pathof",
         [](const Arguments& a, Records& r) {
             // Exactly one record is written, with an empty path if nothing was found. The
             // operation "named" below writes none in that case.
             const ZAQObject* object = findByName(a[1], a[2], a[3]);
             r.add({object ? object->getPath() : ""});
         }},
        {"named", // what a name means in each case, where an object of a kind is asked for
         [](const Arguments& a, Records& r) {
             for (const ZAQObject* object : findNamedInEachCase(a[1], a[2]))
                 r.add({object->getPath()});
         }},
        {"pathsof",
         [](const Arguments& a, Records& r) {
             for (const ZAQObject* object : objects().getAllObjectsByName(a[1]))
                 r.add({object->getPath()});
         }},
        {"allnames",
         [](const Arguments&, Records& r) {
             for (const ZAQObject* object : objects().getAllObjects())
                 r.add({object->getName()});
         }},
        {"versions", // of the answers to other requests
         [](const Arguments& a, Records& r) {
             // Each argument is a complete request, packed as one field with its own tabs escaped,
             // and is split again in versionOf. The numbers follow the order of the arguments, so
             // a caller matches them by position.
             for (std::size_t i = 1; i < a.size(); ++i)
                 r.add({versionOf(a[i])});
         }},
        {"unique", [](const Arguments& a, Records& r) { r.add({core().getUniqueObjectName(a[1], a[2])}); }},
    };
    return all;
}

} // namespace

std::string answerDatabaseQuery(const std::string& request) {
    const Arguments arguments(request);
    // Field 0 exists even for an empty request, which is then refused like any other unknown
    // operation.
    const auto operation = operations().find(arguments[0]);
    if (operation == operations().end())
        throw zaq::invalid(UserMsg("There is no operation '%1'.").arg(arguments[0]));
    Records records;
    operation->second(arguments, records);
    return records.text();
}

} // namespace yol
