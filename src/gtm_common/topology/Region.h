#pragma once

#include "gtm_common/database/StateManager.h"

#include <array>

// The graph of a model's regions. A volume has a boundary of shells, which hold the surfaces around it. Two surfaces
// that are the sides of one interface have a direct connection; surfaces that only touch are glued. What hangs together
// so is an assembly. Each link is known at both ends.
namespace gtm {

struct Assembly;
struct Boundary;
struct Connection;
struct Region;
struct Shell;
struct Topology;
using Regions = std::vector<Region*>;

// Has a name in a topology, which the name manager gives and stores.
struct Named : Object {
    std::string name;
    int id = 0;
    Topology* topology = nullptr;
};

struct Region : Named {
    static constexpr int typeId = 14;
    static Region& create(StateManager& manager, const std::string& originalName, int dimensionality);

    const std::string& displayName() const { return name.empty() ? baseName : name; }

    // These refuse (null) a region that has a direct connection; connecting also one that is glued.
    Connection* connectNeighbour(Region& other);
    Connection* glueNeighbour(Region& other); // returns the gluing that they have, if any
    void unconnectNeighbour();
    Region* connectedNeighbour() const;
    Regions gluedNeighbours() const;

    void setBoundingRegions(const Regions& regions); // as one shell
    Regions boundingRegions() const;
    Region* boundedRegion() const;
    void addToShell(Shell& shell);
    void addToAssembly(Assembly& assembly);

    // Destroys a surface and its links.
    void remove();

    void exchange(Attributes& attributes) override;

    std::string originalName;
    std::string baseName; // from which its name is derived
    int dimensionality = 0;
    int priority = 0;
    Assembly* assembly = nullptr;
    Shell* shell = nullptr;
    Boundary* boundary = nullptr;
    Connection* connection = nullptr; // direct
    std::vector<Connection*> gluings;
};

struct Shell : Object {
    static constexpr int typeId = 16;
    void exchange(Attributes& attributes) override;

    Boundary* boundary = nullptr;
    Regions regions;
};

struct Boundary : Object {
    static constexpr int typeId = 4;
    void exchange(Attributes& attributes) override;

    Region* boundedRegion = nullptr;
    std::vector<Shell*> shells;
};

struct Connection : Object {
    static constexpr int typeId = 5;
    enum Type : int { direct, gluing };

    Region* neighbourOf(const Region& region) const { return sides[sides[0] == &region]; }
    void exchange(Attributes& attributes) override;

    Regions sides; // two
    int type = direct;
};

struct Assembly : Named {
    static constexpr int typeId = 2;

    // Takes in all regions without an assembly that hang together with its own.
    void close();
    void exchange(Attributes& attributes) override;

    Regions regions;
};

template <std::derived_from<Named> T>
std::vector<T*> sortedByName(std::vector<T*> objects) {
    std::ranges::stable_sort(objects, {}, [](const T* object) -> const std::string& { return object->name; });
    return objects;
}

// Those of one dimensionality, sorted by name.
Regions selectRegions(const Regions& regions, int dimensionality);
Names namesOf(const Regions& regions);

} // namespace gtm
