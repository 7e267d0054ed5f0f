/*
 * Reads the set-up of a domain's turbo components from its parameters. The records of an open
 * results file decide how many components there are and what they are called; without any, the
 * domain stands for itself. The domain's lists are then narrowed to one component by the prefix of
 * their items, and names turn into paths where an object is found. Whether lines or regions count
 * is looked up anew at each call, and both the geometries and the description build on that
 * choice.
 */
#include "Corvane/src/turbo/ComponentSettings.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

// The pointers lead into the map of the open results, so they last no longer than it does. Without
// open results the list is empty.
static std::vector<const trovdi::DITurboComponentInfo*> findRecords(const ZAQObject& domain) {
    std::vector<const trovdi::DITurboComponentInfo*> records;
    if (const TROVDIImp* results = OpenCases::getDI(domain.getPath(), ""))
        for (const auto& [name, record] : results->getTurboComponentInfoMap())
            if (!record.isSplitDomain && record.locationName == domain.getPath())
                records.push_back(&record);
    return records;
}

// A domain of which its file says nothing is a component by itself.
std::vector<ComponentSettings> ComponentSettings::of(const ZAQObject& domain) {
    const auto records = findRecords(domain);
    std::vector<ComponentSettings> components;
    for (const trovdi::DITurboComponentInfo* record : records) {
        components.push_back(
            {domain, record->componentName.empty() ? domain.getName() : record->componentName, record->elementSets});
        // A sole record stands for the whole domain, so getItems then accepts items that have no
        // prefix.
        components.back().isDomain = records.size() == 1;
    }
    if (components.empty())
        components.push_back({domain, domain.getName(), {}});
    return components;
}

Names ComponentSettings::getItems(const std::string& parameter) const {
    Names items;
    for (std::string item : StringUtilities::stringToVector(domain.getValue(parameter), ',')) {
        // For the component "Impeller", "Impeller:Hub" becomes "Hub". In a split domain
        // "Diffuser:Hub" and a plain "Hub" are both dropped; in one that isn't split they stay as
        // they are written.
        if (item.starts_with(name + ":"))
            item = StringUtilities::removeWhitespace(item.substr(name.size() + 1));
        else if (!isDomain)
            continue;
        // A name that leads to no object is kept as it stands, so that getGeometries can put it
        // into its message.
        const ZAQObject* object =
            findNamedObject(item, {parameter.ends_with("Line Object") ? "line" : "region", domain.getParentPath()});
        if (!item.empty())
            items.push_back(object ? object->getPath() : item);
    }
    return items;
}

bool ComponentSettings::isFromLine(const std::string& kind) const {
    return domain.getValue(kind + " Curve Mode") == "From Line";
}

Names ComponentSettings::getRegions(const std::string& kind) const {
    return getItems(kind + " Region");
}

Names ComponentSettings::getObjects(const std::string& kind) const {
    return isFromLine(kind) ? getItems(kind + " Line Object") : getRegions(kind);
}

// A line may lie in no single domain, or in another one of the case.
static const Geometry* findLine(GeometricZAQObject& line, const ZAQObject& domain) {
    if (const Geometry* own = line.getGeometry(domain.getPath()))
        return own;
    // The slash keeps a case "Case 1" from taking the lines of a case "Case 10".
    for (const std::string& other : line.getDomainList())
        if (other.empty() || other.starts_with(domain.getParentPath() + "/"))
            return line.getGeometry(other);
    return nullptr;
}

std::vector<const Geometry*> ComponentSettings::getGeometries(const std::string& kind) const {
    const bool isLine = isFromLine(kind);
    std::vector<const Geometry*> geometries;
    for (const std::string& item : getObjects(kind)) {
        GeometricZAQObject* object = GeometricZAQObject::find(item);
        if (!object)
            throw data::notFound(
                UserMsg(isLine ? "Cannot find ZAQ object for line '%1'." : "Cannot find ZAQ object for region '%1'.")
                    .arg(item));
        const Geometry* geometry = isLine ? findLine(*object, domain) : object->getGeometry(domain.getPath());
        // An object that exists but has nothing in this domain is no error, so the result may be
        // shorter than the list of names, or empty.
        if (geometry && (isLine ? !geometry->getLines().empty() : geometry->getNumFaces() > 0))
            geometries.push_back(geometry);
    }
    return geometries;
}

std::string ComponentSettings::describe() const {
    std::string text;
    for (const char* parameter :
         {"Turbo 360 Case without Periodics", "Background Mesh Generation Method", "Background Mesh Density"})
        text += domain.getValue(parameter) + "\n";
    for (const char* kind : {"Hub", "Shroud", "Inlet", "Outlet", "Periodic 1", "Periodic 2", "Blade"}) {
        for (const std::string& item : getObjects(kind)) {
            text += item + ",";
            GeometricZAQObject* object = isFromLine(kind) ? GeometricZAQObject::find(item) : nullptr;
            // A line can move and keep its name, so the bytes of its vertices go in as well. The
            // text may therefore hold zero bytes and has to be compared over its full length.
            // Regions go in by name only.
            if (const Geometry* line = object ? findLine(*object, domain) : nullptr)
                text.append(reinterpret_cast<const char*>(line->getVertices().data()),
                            line->getVertices().size() * sizeof(Triplet));
        }
        // The mode is part of the text, or an empty list of lines would look like an empty list of
        // regions.
        text += isFromLine(kind) ? "line\n" : "\n";
    }
    return text;
}

} // namespace yol
