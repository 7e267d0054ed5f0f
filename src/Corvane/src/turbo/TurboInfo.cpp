/*
 * Answers callers in C about the machine of a case and its initialised components. A request goes
 * through fillRecord, which finds the case, lets one of the describe functions build the record
 * and turns failures into a return code. The records hold bare pointers; the texts behind them are
 * owned by Texts, in storage that outlives the call. The macros at the end make the functions that
 * allocate, free and read the records.
 */
#include "Corvane/src/turbo/TurboInfo.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/turbo/ComponentSettings.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <list>

namespace yol {

namespace {

// The texts of one record, for as long as the caller may read them.
class Texts {
  public:
    Texts(const std::string& caseName, const std::string& component) {
        // The texts of a pair of names last until the next record for the same pair is built,
        // which clears them; pointers in an older record for that pair are then no longer valid.
        // Other pairs are untouched, as a map keeps its entries in place.
        static std::map<std::pair<std::string, std::string>, std::list<std::string>> all;
        own_ = &all[{caseName, component}];
        own_->clear();
    }
    // A list never moves its elements when it grows, so earlier pointers stay valid. In a vector,
    // short texts stored within the string itself would move.
    const char* operator()(std::string text) const { return own_->emplace_back(std::move(text)).c_str(); }

  private:
    std::list<std::string>* own_;
};

const ZAQObject* findCase(const char* nameOrPath) {
    if (!nameOrPath || !*nameOrPath)
        return nullptr;
    // What begins with a slash is taken as a path, and only its last name is looked up.
    return CaseObjects::findCase(*nameOrPath == '/' ? ZAQPath(nameOrPath).getLastName() : nameOrPath);
}

std::vector<ComponentSettings> getInitialised(const ZAQObject& caseObject) {
    const CTransform& transform = CTransformDB::instance()->getObject(caseObject.getName());
    std::vector<ComponentSettings> components;
    for (const ZAQObject* domain : caseObject.getChildObjectsByType("DOMAIN"))
        for (const ComponentSettings& component : ComponentSettings::of(*domain))
            if (transform.isInitialized(domain->getPath(), CTransform::ConversionType::Turbo, component.name))
                components.push_back(component);
    return components;
}

TurboSystemInfo describe(const ZAQObject& caseObject) {
    // The set sorts the names and lists one that occurs in several domains only once.
    std::set<std::string> names;
    for (const ComponentSettings& component : getInitialised(caseObject))
        names.insert(component.name);
    Triplet from, to;
    if (const auto machine = CTransformDB::instance()->getObject(caseObject.getName()).getMachineCoordinates()) {
        from = machine->cylindrical.getAxisOrigin();
        // The second point lies one unit vector from the first. Without machine coordinates both
        // keep their initial value.
        to = from + machine->cylindrical.getAxisUnitVector();
    }
    // The empty name keeps these texts apart from those of the components. The values below go to
    // the fields by position, so their order must be that of the record.
    const Texts keep(caseObject.getName(), "");
    return {keep(caseObject.getName()),
            keep(caseObject.getValue("Machine Type")),
            keep(caseObject.getValue("Flow Type")),
            keep(from.toString()),
            keep(to.toString()),
            keep(StringUtilities::setToString(names, ','))};
}

float countComponentsIn360(const ZAQObject& domain) {
    // A number from the file is passed on as it is, also with a fraction. Otherwise whole
    // components are counted: 36 passages with 3 in a component give 12, and so do 37. With no
    // passages the result is 0 and nothing is divided by zero.
    if (domain.getValue("Instance Definition") == "From File")
        return domain.getFloatValue("Number of Components in 360");
    const int passages = domain.getIntValue("Number of Passages in Component");
    const int whole = passages > 0 ? domain.getIntValue("Number of Passages in 360") / passages : 0;
    return static_cast<float>(whole);
}

TurboComponentInfo describe(const ZAQObject& caseObject, const ComponentSettings& component) {
    const ZAQObject& domain = component.domain;
    const Texts keep(caseObject.getName(), component.name);
    const auto objects = [&](const char* kind) {
        return keep(StringUtilities::vectorToString(component.getObjects(kind), ','));
    };
    // Filled by position too. The 1 stands in the field is_initialized and is always true here,
    // because the caller takes components from getInitialised. The last text is a literal, which
    // needs no keeping.
    return {keep(caseObject.getName()),
            keep(domain.getPath()),
            keep(component.name),
            countComponentsIn360(domain),
            domain.getIntValue("Number of Passages in Component"),
            objects("Hub"),
            objects("Shroud"),
            objects("Inlet"),
            objects("Outlet"),
            objects("Periodic 1"),
            objects("Periodic 2"),
            objects("Blade"),
            1,
            component.isDomain,
            domain.getBoolValue("Is Rotating") ? "Rotating" : "Stationary"};
}

// No exception may reach a caller in C.
template <class F>
int fillRecord(const char* caseName, F fill) {
    try {
        const ZAQObject* caseObject = findCase(caseName);
        // 0 means that the record was filled. An unknown case, a fill that finds nothing and a
        // reported exception all give 1.
        return caseObject && fill(*caseObject) ? 0 : 1;
    } catch (const Error& error) {
        ErrorReporter::instance().reportError(error);
    } catch (const std::exception& error) {
        ErrorReporter::instance().reportError({error.what()});
    }
    return 1;
}

} // namespace

} // namespace yol

int TurboSystemInfo_getInfo(TurboSystemInfo* info, const char* case_name) {
    return yol::fillRecord(case_name, [&](const yol::ZAQObject& caseObject) {
        *info = yol::describe(caseObject);
        return true;
    });
}

int TurboComponentInfo_getInfo(TurboComponentInfo* info, const char* case_name, const char* component_name) {
    return yol::fillRecord(case_name, [&](const yol::ZAQObject& caseObject) {
        // The first component of that name wins. A null name matches none, and a component that is
        // not initialised is not found; both give 1.
        for (const yol::ComponentSettings& component : yol::getInitialised(caseObject))
            if (component_name && component.name == component_name) {
                *info = yol::describe(caseObject, component);
                return true;
            }
        return false;
    });
}

// calloc clears the record, so its numbers are 0 until it is filled. The second function frees the
// record alone; the texts stay with Texts and must not be freed by the caller.
#define RECORD(Record)                                                                                                 \
    Record* Record##_new() {                                                                                           \
        return static_cast<Record*>(std::calloc(1, sizeof(Record)));                                                   \
    }                                                                                                                  \
    void Record##_DESTROY(Record* info) {                                                                              \
        std::free(info);                                                                                               \
    }
// The return type follows the field, and a text is returned as the stored pointer without a copy.
// The record must not be null.
#define FIELD(Record, field)                                                                                           \
    decltype(Record::field) Record##_##field(const Record* info) {                                                     \
        return info->field;                                                                                            \
    }

// The names are pasted together, as in TurboSystemInfo_new and TurboSystemInfo_case_name, so
// renaming a field here also renames a function that callers in C link to.
RECORD(TurboSystemInfo)
FIELD(TurboSystemInfo, case_name)
FIELD(TurboSystemInfo, machine_type)
FIELD(TurboSystemInfo, flow_type)
FIELD(TurboSystemInfo, rotation_axis_from)
FIELD(TurboSystemInfo, rotation_axis_to)
FIELD(TurboSystemInfo, component_list)

RECORD(TurboComponentInfo)
FIELD(TurboComponentInfo, case_name)
FIELD(TurboComponentInfo, domain_name)
FIELD(TurboComponentInfo, component_name)
FIELD(TurboComponentInfo, num_of_components_in_360)
FIELD(TurboComponentInfo, num_of_passages)
FIELD(TurboComponentInfo, hub_region)
FIELD(TurboComponentInfo, shroud_region)
FIELD(TurboComponentInfo, inlet_region)
FIELD(TurboComponentInfo, outlet_region)
FIELD(TurboComponentInfo, periodic1_region)
FIELD(TurboComponentInfo, periodic2_region)
FIELD(TurboComponentInfo, blade_region)
FIELD(TurboComponentInfo, is_initialized)
FIELD(TurboComponentInfo, is_domain)
FIELD(TurboComponentInfo, domain_motion)
