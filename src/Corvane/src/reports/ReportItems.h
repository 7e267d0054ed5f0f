#pragma once

#include "yol/Utilities/Observer.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <cstdint>
#include <vector>

namespace yol {

class ZAQObject;

// The two lists of the object REPORT: "Report Items" in their order, and "Excluded Report Items", which the user has
// hidden. An item is the path or the name of an object. Without a REPORT, all of this does nothing.
namespace ReportItems {

ZAQObject* resolveReportItem(const std::string& item); // null when nothing answers to it
// For a list that somebody writes: its items may come later in the text. Those that don't are told.
void doubtItems(const std::string& list, bool shown);

// Drops what is gone or no figure any more, and appends the reportable objects that are new.
void refreshObjectList();
// Items may also be placeholders of sections, and single generated tables.
void setShown(const Names& items, bool shown);

// Makes or updates the generated tables of these sections; of none: of all, and deletes those whose case is gone.
void refreshGeneratedObjects(const Names& placeholders = {});

// The objects of a document in their order: placeholders have given way to a heading and the tables of their section.
std::vector<ZAQObject*> getShownObjects();

// Refreshes the lists when objects have come or gone, or views have become figures or are none any more.
class ListKeeper : public Observer {
  public:
    void update(NotifyType type) override;

  private:
    std::vector<std::uint64_t> known_; // serials of all that can be items
};

} // namespace ReportItems

} // namespace yol
