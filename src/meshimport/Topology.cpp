/*
 * Sorts the faces of a mesh into surfaces and finds names for its regions. Sides are grouped by
 * Kind, that is by volume, names and what lies opposite, and the sorted kinds number the surfaces.
 * kinds_, topology_.surfaces and surfacesOf_ then speak of surfaces by these numbers. Names are
 * handed out afterwards through takeName(), where whoever asks first gets the plain name, so the
 * order of the steps in make() decides the result.
 */
#include "meshimport/Topology.h"

#include "meshimport/Messages.h"
#include "meshimport/Sides.h"

#include <algorithm>

namespace meshimport {

namespace {

class TopologyMaker {
  public:
    explicit TopologyMaker(const SourceMesh& mesh) : mesh_(mesh), sides_(mesh), surfacesOf_(mesh.namedFaces.size()) {
        for (const SourceMesh::Volume& volume : mesh.volumes)
            fileNames_.insert(volume.name);
        for (const SourceMesh::NamedFaces& faces : mesh.namedFaces)
            fileNames_.insert(faces.name);
        for (const SourceMesh::Group& group : mesh.groups)
            fileNames_.insert(group.name);
    }

    // Volumes are named before surfaces, because describe() builds on their names, and the
    // composites of groups come after both, because they list the final names. The maker is spent
    // afterwards: its members are moved out.
    Topology make() && {
        makeSurfaces();
        const std::vector<std::pair<std::string, const SourceMesh::Group*>> groups = nameGroups();
        for (const SourceMesh::Volume& volume : mesh_.volumes)
            topology_.volumeNames.push_back(takeName(volume.name));
        nameSurfaces();
        for (const auto& [name, group] : groups)
            addComposite(name, *group);
        addContacts();
        warnOfOpenJoints();
        topology_.sharedVertices = std::move(sides_.sharedVertices);
        return std::move(topology_);
    }

  private:
    // What the faces of one surface have in common.
    struct Kind {
        // The volume is compared first, which puts the surfaces in order volume after volume.
        int volume, names;
        int otherVolume = -1, otherNames = -1;
        bool isBack = false; // of two sides that are alike in all else
        auto operator<=>(const Kind&) const = default;
    };

    Kind kindOf(const Sides::Side& side) const {
        Kind kind{side.face.volume, side.names};
        if (side.partner < 0)
            return kind;
        const Sides::Side& other = sides_.all[side.partner];
        kind.otherVolume = other.face.volume;
        kind.otherNames = other.names;
        // Both sides of a named inner face can agree in volume and names, and would fall into one
        // surface. The side with the greater face becomes the back.
        kind.isBack = kind.volume == kind.otherVolume && kind.names == kind.otherNames && other.face < side.face;
        return kind;
    }

    void makeSurfaces() {
        std::map<Kind, int> numbers;
        for (const Sides::Side& side : sides_.all)
            numbers.try_emplace(kindOf(side));
        // The map has to be complete before numbers are given, since a kind found late may sort
        // first.
        for (auto& [kind, number] : numbers) {
            number = int(kinds_.size());
            kinds_.push_back(kind);
            for (const int name : sides_.nameLists[kind.names])
                surfacesOf_[name].push_back(number);
        }
        topology_.surfaces.resize(numbers.size());
        for (const Sides::Side& side : sides_.all) {
            Topology::Surface& surface = topology_.surfaces[numbers[kindOf(side)]];
            // The partners of one kind are of one kind themselves, so the first face settles the
            // neighbour.
            if (surface.faces.empty() && side.partner >= 0)
                surface.neighbour = numbers[kindOf(sides_.all[side.partner])];
            surface.faces.push_back(side.face);
        }
    }

    std::string takeName(const std::string& wanted) {
        std::string name = wanted;
        // A second "Wall" becomes "Wall 2", or "Wall 3" if the file uses "Wall 2" itself. The
        // wanted name is exempt from that test, since it may be the file's own.
        for (int number = 2; (name != wanted && fileNames_.contains(name)) || !taken_.insert(name).second;)
            name = wanted + " " + std::to_string(number++);
        return name;
    }

    // Groups come first, for theirs are the names that physics uses. One that is only a region of its own name leaves
    // the name to that region.
    std::vector<std::pair<std::string, const SourceMesh::Group*>> nameGroups() {
        std::vector<std::pair<std::string, const SourceMesh::Group*>> named;
        for (const SourceMesh::Group& group : mesh_.groups) {
            Names members;
            for (const int volume : group.volumes)
                members.push_back(mesh_.volumes[volume].name);
            for (const int name : group.namedFaces)
                members.push_back(mesh_.namedFaces[name].name);
            if (members != Names{group.name})
                named.emplace_back(takeName(group.name), &group);
        }
        return named;
    }

    void nameSurfaces() {
        Names names;
        for (size_t name = 0; name < mesh_.namedFaces.size(); ++name)
            names.push_back(surfacesOf_[name].empty() ? "" : takeName(mesh_.namedFaces[name].name));
        // Names with a single surface come first, so that it bears that name. With Floor on
        // surfaces 3 and 4 and Strip on 4, these are called "Floor 1" and "Strip", and Floor
        // becomes the composite of both.
        for (size_t name = 0; name < names.size(); ++name)
            if (surfacesOf_[name].size() == 1)
                nameSurface(surfacesOf_[name][0], name, names[name]);
        for (size_t name = 0; name < names.size(); ++name) {
            Topology::Composite composite{names[name], {}};
            for (const int surface : surfacesOf_[name]) {
                if (topology_.surfaces[surface].name.empty())
                    nameSurface(surface, name,
                                takeName(names[name] + " " + std::to_string(composite.members.size() + 1)));
                composite.members.push_back(topology_.surfaces[surface].name);
            }
            // A name that its one surface bears needs no composite. If two names have the same
            // single surface, the first names it and the second becomes a composite with one
            // member.
            if (!composite.members.empty() && composite.members != Names{composite.name})
                topology_.composites.push_back(std::move(composite));
        }
        for (size_t surface = 0; surface < kinds_.size(); ++surface)
            if (topology_.surfaces[surface].name.empty())
                topology_.surfaces[surface].name = takeName(describe(surface));
    }

    void nameSurface(int number, size_t namedFaces, const std::string& name) {
        if (Topology::Surface& surface = topology_.surfaces[number]; surface.name.empty()) {
            surface.name = name;
            surface.priority = mesh_.namedFaces[namedFaces].priority;
        }
    }

    // For a surface that the file has no name for.
    std::string describe(size_t surface) const {
        const Kind& kind = kinds_[surface];
        if (kind.otherVolume == kind.volume)
            return topology_.surfaces[topology_.surfaces[surface].neighbour].name + " Other Side";
        // A volume that touches two others has two such surfaces, which takeName() turns into "A
        // Joint" and "A Joint 2".
        return topology_.volumeNames[kind.volume] + (kind.otherVolume < 0 ? " Outer Faces" : " Joint");
    }

    void addComposite(const std::string& name, const SourceMesh::Group& group) {
        // Named faces may overlap, and the set lists a surface they have in common once.
        std::set<std::string> members;
        for (const int volume : group.volumes)
            members.insert(topology_.volumeNames[volume]);
        for (const int named : group.namedFaces)
            for (const int surface : surfacesOf_[named])
                members.insert(topology_.surfaces[surface].name);
        if (!members.empty())
            topology_.composites.push_back({name, {members.begin(), members.end()}});
    }

    // Each surface of one name is paired with each of the other: 2 and 3 surfaces make 6 pairs,
    // stored as 12 numbers.
    void addContacts() {
        for (const auto& [one, other] : mesh_.contacts)
            for (const int a : surfacesOf_[one])
                for (const int b : surfacesOf_[other])
                    topology_.contacts.insert(topology_.contacts.end(), {a, b});
    }

    // Faces with and without a partner are in different surfaces, so one surface without a volume
    // opposite is enough to show that a joint is open.
    void warnOfOpenJoints() const {
        std::string names;
        for (size_t name = 0; name < surfacesOf_.size(); ++name)
            if (mesh_.namedFaces[name].joint >= 0 &&
                std::ranges::any_of(surfacesOf_[name], [&](int surface) { return kinds_[surface].otherVolume < 0; }))
                names += "\n  " + mesh_.namedFaces[name].name;
        if (!names.empty())
            warn("These surfaces should meet others face to face, but not all of their faces\ndo. Those have been left "
                 "unconnected:" +
                 names);
    }

    const SourceMesh& mesh_;
    Sides sides_;
    Topology topology_;
    std::vector<Kind> kinds_;                  // of each surface
    std::vector<std::vector<int>> surfacesOf_; // of each of the mesh's named faces
    std::set<std::string> taken_{""};
    std::set<std::string> fileNames_; // none of them is made up for something else
};

} // namespace

Topology makeTopology(const SourceMesh& mesh) {
    return TopologyMaker(mesh).make();
}

} // namespace meshimport
