#pragma once

#include "bastel/RegionAtlas.h"
#include "zaqparser/ZaqHandle.h"

#include <iosfwd>

namespace solverfile {
struct IifHandle;
}

// Reads definitions, maps and atlases from command text, as their getZAQ() writes it.
//
//     const auto text = AtlasRead_fromDataset("Region Map", file, "G/ATLAS/PRIMARY", "EVERY", 0);
//     RegionMap map("New Map");
//     RegionMap_readZAQ(map, *text);
namespace bastel {

using AtlasText = std::unique_ptr<zaqapilt::zaqHandle>;

// Where the text comes from. The kind of object to be read begins the message when that fails.
AtlasText AtlasRead_fromFile(const std::string& kind, const std::string& fileName);
AtlasText AtlasRead_fromLines(const std::string& kind, const std::vector<std::string>& lines);
AtlasText AtlasRead_fromStream(const std::string& kind, std::istream& stream);
AtlasText AtlasRead_fromDataset(const std::string& kind, solverfile::IifHandle& file, const std::string& what,
                                const std::string& where, int when);

// The object is the one at the path, or else the only one of its type below it. Without a combination a definition is
// an alias.
RegionDefinition RegionDefinition_readZAQ(zaqapilt::zaqHandle& text, const std::string& path = {});
// Definitions are added to those of the map. After a failure those read before it stay.
void RegionMap_readZAQ(RegionMap& map, zaqapilt::zaqHandle& text, const std::string& path = {});
// Maps of levels that the atlas has already are read into them. After a failure the atlas has no new maps.
void RegionAtlas_readZAQ(RegionAtlas& atlas, zaqapilt::zaqHandle& text, const std::string& path = {});

} // namespace bastel
