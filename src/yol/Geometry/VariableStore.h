#pragma once

#include "yol/Geometry/Variable.h"
#include "yol/Utilities/stoppableFor.h"

namespace yol {

// Where a variable keeps its values; a vector and its components share one.
class VariableStore {
  public:
    virtual ~VariableStore() = default;

    virtual std::set<VarType> types() const = 0;
    virtual std::set<VarType> types(VarLocation location) const = 0;
    virtual std::vector<std::string> setNames(VarLocation location) const = 0;
    virtual size_t size(VarType type, VarLocation location) = 0;
    virtual bool isUndefined(VarType type) const = 0;
    virtual void markUndefined(VarType type, size_t count) = 0;

    uint64_t revision = 0;
};

// The values of all kinds, as lists of floats or triplets.
template <class List>
class VariableValues : public VariableStore {
  public:
    // The list for a request; created empty when it is absent.
    List& list(VarType type, VarLocation location, const std::string& set) {
        Kind& kind = kinds_[type];
        if (location == VarLocation::Vertex) {
            if (kind.undefinedCount > 0) {
                kind.vertices = List(kind.undefinedCount, undefinedValue());
                kind.undefinedCount = 0;
            }
            return kind.vertices;
        }
        Sets& sets = location == VarLocation::Face ? kind.faces : kind.elements;
        if (set != "All")
            return sets.parts[set];
        join(sets);
        return sets.all;
    }
    // Null when there is no such set.
    const List* findSet(VarType type, VarLocation location, const std::string& set) const {
        const auto kind = kinds_.find(type);
        if (kind == kinds_.end())
            return nullptr;
        const auto& parts = (location == VarLocation::Face ? kind->second.faces : kind->second.elements).parts;
        const auto part = parts.find(set);
        return part == parts.end() ? nullptr : &part->second;
    }
    void copyKind(VarType from, VarType to) {
        const Kind& source = kinds_[from];
        Kind copy{copyOf(source.vertices), source.faces, source.elements, source.undefined, source.undefinedCount};
        kinds_[to] = std::move(copy);
    }
    template <class F>
    void forEachList(F change) {
        for (auto& [type, kind] : kinds_) {
            if (kind.undefinedCount == 0)
                change(kind.vertices);
            for (Sets* sets : {&kind.faces, &kind.elements}) {
                join(*sets); // the parts lie in the list of all
                change(sets->all);
            }
        }
    }

    std::set<VarType> types() const override {
        std::set<VarType> found;
        for (const auto& [type, kind] : kinds_)
            found.insert(type);
        return found;
    }
    std::set<VarType> types(VarLocation location) const override {
        std::set<VarType> found;
        for (const auto& [type, kind] : kinds_)
            if ((includes(location, VarLocation::Vertex) && (!kind.vertices.empty() || kind.undefinedCount > 0)) ||
                (includes(location, VarLocation::Face) && kind.faces.hasValues()) ||
                (includes(location, VarLocation::Element) && kind.elements.hasValues()))
                found.insert(type);
        return found;
    }
    std::vector<std::string> setNames(VarLocation location) const override {
        std::set<std::string> names;
        for (const auto& [type, kind] : kinds_)
            for (const auto& [name, part] : (location == VarLocation::Face ? kind.faces : kind.elements).parts)
                names.insert(name);
        return {names.begin(), names.end()};
    }
    size_t size(VarType type, VarLocation location) override {
        const auto kind = kinds_.find(type);
        if (kind == kinds_.end())
            return 0;
        if (location == VarLocation::Vertex)
            return std::max(kind->second.undefinedCount, kind->second.vertices.size());
        return list(type, location, "All").size();
    }
    bool isUndefined(VarType type) const override {
        const auto kind = kinds_.find(type);
        return kind == kinds_.end() || kind->second.undefined;
    }
    void markUndefined(VarType type, size_t count) override {
        Kind& kind = kinds_[type];
        kind.undefined = true;
        kind.undefinedCount = count;
        kind.vertices = List();
    }

  private:
    // Values by set, and of all sets end to end in name order. Once asked for, the parts lie in the list of all, so
    // that changes show on both sides.
    struct Sets {
        std::map<std::string, List> parts;
        List all;
        const void* joined = nullptr; // memory of `all` when the parts were laid into it

        bool hasValues() const { return !all.empty() || !parts.empty(); }
    };
    struct Kind {
        List vertices;
        Sets faces;
        Sets elements;
        bool undefined = false;
        size_t undefinedCount = 0; // vertex values that are undefined and not made yet
    };

    // On all cores, for fresh memory costs more than the values.
    static List copyOf(const List& values) {
        List copy(values.size());
        stoppableFor(values.size(), 1 << 18, [&](size_t begin, size_t end) {
            std::copy(values.data() + begin, values.data() + end, copy.data() + begin);
        });
        return copy;
    }

    static auto undefinedValue() {
        if constexpr (std::is_same_v<List, TripletYOLVector>)
            return Triplet::undefined();
        else
            return UNDEFINED;
    }

    static void join(Sets& sets) {
        if (sets.parts.empty())
            return;
        size_t total = 0;
        bool inPlace = sets.joined != nullptr;
        for (const auto& [name, part] : sets.parts) {
            inPlace &= part.empty() || part.data() == static_cast<decltype(part.data())>(sets.joined) + total;
            total += part.size();
        }
        if (inPlace && sets.all.size() == total && sets.all.data() == sets.joined)
            return;
        if (!inPlace || sets.all.size() != total) { // the parts have the newer values, else the list of all
            List all(total);
            size_t offset = 0;
            for (const auto& [name, part] : sets.parts) {
                std::copy_n(part.data(), part.size(), all.data() + offset);
                offset += part.size();
            }
            sets.all = std::move(all);
        }
        size_t offset = 0;
        for (auto& [name, part] : sets.parts) {
            const size_t size = part.size();
            part.share(sets.all, offset, size);
            offset += size;
        }
        sets.joined = sets.all.data();
    }

    std::map<VarType, Kind> kinds_;
};

} // namespace yol
