/*
 * Turns the command text of each mesh into a flat list of keyword and value pairs for reports.
 * Both public functions go through listConfigurations, which opens a block for each mesh with a
 * FLOW object and calls back for its contents. The callbacks select domains, interfaces or
 * boundaries and pass them to addObject, which writes parameters first, then materials, then other
 * settings. Nesting is expressed only by the order of the pairs and the END entries, so everything
 * is appended in sequence to one shared listing.
 */
#include "yol/DataInterfaceTROV/PhysicsListing.h"

#include <functional>

namespace yol {

namespace {

using Blocks = std::vector<const CommandObject*>;

// Calls content between the two entries and before returning, so callers can safely capture their
// locals by reference.
void addBlock(PhysicsListing& listing, const std::string& keyword, const std::string& name,
              const std::function<void()>& content) {
    listing.emplace_back(keyword, name);
    content();
    listing.emplace_back("END", keyword);
}

// An object's type with its name or option, its parameters, and the same of all objects in it.
void addSettings(PhysicsListing& listing, const CommandObject& object) {
    const std::string option = object.parameter("Option");
    listing.emplace_back(object.type, object.name.empty() ? option : object.name);
    // Without a name, the option already stands beside the type and is left out here; with a name,
    // it is listed as a parameter of its own.
    for (const auto& [name, value] : object.parameters)
        if (name != "Option" || !object.name.empty())
            listing.emplace_back(name, value);
    // Nested objects follow depth first without an END of their own; addObject closes only the
    // outermost block.
    for (const CommandObject& child : object.children)
        addSettings(listing, child);
}

void addObject(PhysicsListing& listing, const std::string& keyword, const CommandObject& object) {
    addBlock(listing, keyword, object.name, [&] {
        if (!object.parameters.empty()) {
            listing.insert(listing.end(), object.parameters.begin(), object.parameters.end());
            // The parameters have no opening keyword, so their END carries an empty value. An
            // object without parameters gets neither.
            listing.emplace_back("END", "");
        }
        Blocks materials, settings;
        for (const CommandObject& child : object.children) {
            const bool isMaterial = child.type.starts_with("FLUID DEFINITION") ||
                                    child.type.starts_with("SOLID DEFINITION") || child.type == "FLUID" ||
                                    child.type == "MATERIAL";
            // Boundaries and subdomains are left out of the settings; listBoundaryPhysics lists
            // the boundaries separately.
            if (child.type != "BOUNDARY" && child.type != "SUBDOMAIN")
                (isMaterial ? materials : settings).push_back(&child);
        }
        // Sorting into two lists first puts all materials before the settings, whatever their
        // order in the command text. A group without members gets no block.
        for (const auto& [name, blocks] : {std::pair("FLUIDS", &materials), std::pair("SETTINGS", &settings)})
            if (!blocks->empty())
                addBlock(listing, name, "", [&] {
                    for (const CommandObject* block : *blocks) {
                        addSettings(listing, *block);
                        listing.emplace_back("END", block->type);
                    }
                });
    });
}

PhysicsListing listConfigurations(const OpenCase& open,
                                  const std::function<void(PhysicsListing&, const CommandObject&)>& addMembers) {
    PhysicsListing listing;
    int count = 0;
    for (const auto& mesh : open.meshes()) {
        const CommandObject* flow = mesh->commandText.child("FLOW");
        if (!flow)
            continue;
        ++count;
        addBlock(listing, "CONFIGURATION", mesh->configuration.empty() ? flow->name : mesh->configuration,
                 [&] { addMembers(listing, *flow); });
    }
    // The count goes in front but is known only after the loop, because meshes without FLOW are
    // not counted. With no such object at all the listing is just a count of 0.
    listing.insert(listing.begin(), {"CONFIGURATION COUNT", std::to_string(count)});
    return listing;
}

} // namespace

PhysicsListing listDomainPhysics(const OpenCase& open) {
    return listConfigurations(open, [](PhysicsListing& listing, const CommandObject& flow) {
        // The outer loop over the types lists all domains before the first interface, however they
        // are mixed in the command text.
        for (const char* type : {"DOMAIN", "DOMAIN INTERFACE"})
            for (const CommandObject& object : flow.children)
                if (object.type == type)
                    addObject(listing, type, object);
    });
}

PhysicsListing listBoundaryPhysics(const OpenCase& open) {
    return listConfigurations(open, [](PhysicsListing& listing, const CommandObject& flow) {
        // A domain without boundaries still gets its block, which is then empty.
        for (const CommandObject& domain : flow.children)
            if (domain.type == "DOMAIN")
                addBlock(listing, "DOMAIN", domain.name, [&] {
                    for (const CommandObject& boundary : domain.children)
                        if (boundary.type == "BOUNDARY")
                            addObject(listing, "BOUNDARY", boundary);
                });
    });
}

} // namespace yol
