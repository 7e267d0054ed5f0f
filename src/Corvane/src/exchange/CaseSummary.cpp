// What a coupled structural analysis needs to know of the cases.
#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/exchange/ExportUnits.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/structure/XMLLines.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// A boundary that has no geometry for the domain, or a geometry without faces, counts as area 0,
// so addDomains still writes an AREA element for it. The sum is unconverted; the caller applies
// the unit.
double calculateArea(GeometricZAQObject& boundary, const std::string& domain) {
    const Geometry* geometry = boundary.getGeometry(domain);
    return geometry && geometry->getNumFaces() > 0 ? geometry->getFaceAreas().getSum() : 0;
}

void addDomains(XMLLines& summary, const std::string& casePath, const ExportConversion& area) {
    std::vector<ZAQObject*> domains = ObjectDB::instance()->getObjectsByType(casePath, "DOMAIN");
    // Sorting by name keeps the output independent of the order in which the database returns the
    // domains.
    std::ranges::sort(domains, {}, &ZAQObject::getName);
    for (const ZAQObject* domain : domains) {
        summary.open({"DOMAIN", {{"name", domain->getName()}}});
        for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("BOUNDARY")) {
            // The cast is to a reference, so an object of another class would throw std::bad_cast
            // instead of being passed over.
            auto& boundary = dynamic_cast<GeometricZAQObject&>(*object);
            // The search runs over the boundaries of the whole database, so the full domain path
            // decides what belongs here, not the bare name. A boundary that lists two domains
            // appears under both, each time with the area of that domain's part.
            if (std::ranges::count(boundary.getDomainNameList(), domain->getPath()) == 0)
                continue;
            summary.open({"BOUNDARY", {{"name", boundary.getName()}}});
            summary.add({"AREA", {{"units", area.units}}}, area(calculateArea(boundary, domain->getPath())));
            summary.close();
        }
        summary.close();
    }
}

void addTimesteps(XMLLines& summary, const TROVDIImp& results, const ExportConversion& time) {
    summary.open("TIMESTEP");
    // A steady case with a single entry leaves TIMESTEP empty, while a steady case with three
    // entries gets three TIME elements.
    if (results.isTransientCase() || results.getTransientInfoMap().size() > 1)
        for (const auto& [number, step] : results.getTransientInfoMap())
            summary.add({"TIME", {{"units", time.units}, {"timestep", std::to_string(number)}}}, time(step.time));
    summary.close();
}

} // namespace

void exportCaseSummary(ExportFile& file, const ZAQObject& settings) {
    for (const auto& [parameter, known] : {std::pair{"Case Summary Type", "VORYN FSI"}, {"Case Summary Format", "XML"}})
        if (settings.getValue(parameter) != known)
            refuseValue(parameter, settings.getValue(parameter), {known});
    const ExportUnits units(settings);
    XMLLines summary;
    // Cases in the list without a data interface are skipped.
    for (const std::string& name : OpenCases::getCurrentCaseList())
        if (const TROVDIImp* results = OpenCases::getDI("", name)) {
            summary.open({"TROV_RESULTS", {{"file", OpenCases::getFileForCase(name)}}});
            // Results without length units get a default-made conversion in place of the one for
            // the Area unit.
            addDomains(summary, OpenCases::getCasePath(name),
                       results->hasLengthUnits() ? units.ofQuantity("Area") : ExportConversion());
            addTimesteps(summary, *results, units.ofQuantity("Time"));
            summary.close();
        }
    const std::string text = summary.finish();
    if (text.empty())
        refuseExport(UserMsg("There is no case to summarise: no results are loaded."));
    // The file is written once, after all cases have been gathered.
    file.write(text);
}

} // namespace yol
