#pragma once

#include "yol/DataHandling/YOLVector.h"
#include "yol/Geometry/Shape.h"
#include "yol/Geometry/Variable.h"

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace yol {

// The nodes of a mesh that make up one point, with their weights.
struct HybridInterpolantData {
    std::vector<int> nodes;
    std::vector<float> weights;

    HybridInterpolantData& operator+=(const HybridInterpolantData& other); // equal nodes are merged
    HybridInterpolantData operator*(float weight) const;
    void normalise(); // to the sum 1; a sum of 0 stays
};

// How each point of a geometry is made from the nodes of one or several domains. It outlives the colouring: each
// variable asked for later is one pass over the points, without a search or a cut.
//
// A node with weight 0 doesn't count; an undefined node with another weight makes the point undefined.
class Interpolant {
  public:
    virtual ~Interpolant() = default;
    virtual std::unique_ptr<Interpolant> clone() const = 0;

    const std::string& getName() const { return name_; }
    const std::vector<std::string>& getDomains() const { return domains_; }
    void setDomain(const std::string& domain) { domains_ = {domain}; }
    // Takes the same nodes, elements and faces of other meshes, which number theirs alike. `rename` gives the path that
    // stands there for one of a domain or a boundary.
    using Rename = std::function<std::string(const std::string& path)>;
    virtual void changeMeshes(const Rename& rename);
    virtual size_t size() const = 0;
    // Of several interpolants the one with the highest rank is in force; 0 is the last choice.
    int getQualityRank() const { return qualityRank_; }
    void setQualityRank(int rank) { qualityRank_ = rank; }
    virtual bool isForFaces() const { return false; }
    // From now on each face of a cut has what its whole element has, wherever it lies in that.
    virtual void showWholeElements() {}

    // The variable on the points, with all kinds of values that the sources share. The sources stand in the order of
    // getDomains(), or name their domains; null ones leave their points undefined. Null without any source.
    std::unique_ptr<Variable> interpolate(const std::vector<const Variable*>& perDomain) const;
    // One kind of values.
    void interpolate(const std::vector<const Variable*>& perDomain, VarType type, FloatYOLVectorConcrete& out) const;
    void interpolate(const std::vector<const Variable*>& perDomain, VarType type, TripletYOLVector& out) const;

    // The nodes and weights of one point, and the domain that they belong to (empty: none).
    virtual void getInternalData(size_t point, HybridInterpolantData& data, std::string& domain) const = 0;
    virtual int getDomainNumber(size_t) const { return 0; } // in getDomains(); negative: in none
    // All nodes of a domain, by its number, that points are made from: each once, ascending.
    std::vector<int> getNodesOf(int domain) const;

  protected:
    // The values of one domain; data is null when the domain has none.
    struct Source {
        const float* data = nullptr;
        size_t stride = 1;
        size_t size = 0;
    };
    static Source getList(const Variable& variable, const Variable::Description& which); // empty when there is none
    explicit Interpolant(std::string name) : name_(std::move(name)) {}
    Interpolant(std::string name, const std::string& domain) : name_(std::move(name)), domains_{domain} {}
    Interpolant(const Interpolant&) = default;

    // Writes `components` (1 or 3) floats for each point. The variables stand in the order of getDomains(); null ones
    // are missing.
    virtual void fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const;
    // The same from the values that findSource() tells.
    virtual void gather(const std::vector<Source>& sources, int components, float* out) const = 0;
    // The values that gather() counts through. `memory` is there for those that must be put together first.
    virtual Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const;
    virtual void listNodesOf(int /*domain*/, std::vector<int>& /*nodes*/) const {} // each as often as it occurs

    std::string name_;
    std::vector<std::string> domains_;

  private:
    std::vector<const Variable*> inDomainOrder(const std::vector<const Variable*>& variables) const;

    int qualityRank_ = 1;
};

// Each point is a node of the domain: regions, subdomains.
class VertexInterpolant : public Interpolant {
  public:
    explicit VertexInterpolant(const std::string& domain) : Interpolant("Vertex Interpolant", domain) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<VertexInterpolant>(*this); }
    size_t size() const override { return nodes_.size(); }

    void pushVertex(int node) { nodes_.push_back(node); }
    int getInternalData(size_t point) const { return nodes_[point]; }
    const IntYOLVector& getNodes() const { return nodes_; }
    void swapInternalData(IntYOLVector& nodes) { std::swap(nodes_, nodes); }
    void getInternalData(size_t point, HybridInterpolantData& data, std::string& domain) const override;

  private:
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    void listNodesOf(int domain, std::vector<int>& nodes) const override;

    IntYOLVector nodes_;
};

// Each point lies on an edge of the domain's mesh: cuts. The first node lies behind the surface, the second in front,
// so that the flow through the edges adds up to the flow through the surface.
class EdgeInterpolant : public Interpolant {
  public:
    struct Entry {
        int first = 0;
        int second = 0;
        float share = 0; // of the second node
    };

    explicit EdgeInterpolant(const std::string& domain) : Interpolant("Edge Interpolant", domain) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<EdgeInterpolant>(*this); }
    size_t size() const override { return entries_.size(); }

    void pushVertex(int first, int second, float share) { entries_.push_back({first, second, share}); }
    void setEntries(std::vector<Entry> entries) { entries_ = std::move(entries); }
    const Entry& getInternalData(size_t point) const { return entries_[point]; }
    const std::vector<Entry>& getEntries() const { return entries_; }
    void getInternalData(size_t point, HybridInterpolantData& data, std::string& domain) const override;

  private:
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    void listNodesOf(int domain, std::vector<int>& nodes) const override;

    std::vector<Entry> entries_;
};

// Each point has nodes and weights of its own, in one of several domains.
class HybridInterpolant : public Interpolant {
  public:
    explicit HybridInterpolant(const std::string& domain = "") : HybridInterpolant("Hybrid Interpolant", domain) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<HybridInterpolant>(*this); }
    size_t size() const override;

    void pushVertex(const HybridInterpolantData& data, const std::string& domain);
    // A mixture of points that another one knows. Between two domains it takes the values of the first.
    void pushMixture(const Interpolant& source, std::span<const int> points, std::span<const double> weights);
    void pushPoint(const HybridInterpolant& source, size_t point); // with all that it has there
    // The last point takes besides how values change in another domain on a short way: the weights add up to 0. Where
    // that domain has no values, nothing is taken.
    void addChange(HybridInterpolantData data, const std::string& domain);
    // The points `missing`, ascending, which lie in no domain so far, take what another one has for them in this order.
    void fillIn(const std::vector<size_t>& missing, const HybridInterpolant& others);
    void dropUnusedDomains();
    void getInternalData(size_t point, HybridInterpolantData& data) const;
    void getInternalData(size_t point, HybridInterpolantData& data, std::string& domain) const override;
    int getDomainNumber(size_t point) const override { return entryDomains_[point]; }

  protected:
    HybridInterpolant(std::string name, const std::string& domain);
    void gather(const std::vector<Source>& sources, int components, float* out) const override;

    // Entry i: nodes and weights from offsets_[i] to offsets_[i + 1], in domain number entryDomains_[i]; -1 for none.
    SharedArray<size_t> offsets_{1};
    std::vector<int, UnfilledAllocator<int>> nodes_;
    std::vector<float, UnfilledAllocator<float>> weights_;
    SharedArray<int> entryDomains_;

  private:
    struct Change {
        size_t point;
        int domain;
        HybridInterpolantData data;
    };

    void listNodesOf(int domain, std::vector<int>& nodes) const override;
    int getNumberOf(const std::string& domain); // a new one is added

    std::vector<Change> changes_; // ascending by point, one for each at the most
};

// Each point lies in an element of the domain, with weights for the element's nodes: streamlines.
class GeneralInterpolant : public HybridInterpolant {
  public:
    explicit GeneralInterpolant(const std::string& domain) : HybridInterpolant("General Interpolant", domain) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<GeneralInterpolant>(*this); }
    void pushVertex(const Shape& element, const std::vector<float>& weights);
};

class Geometry;

// Points that were looked up in the elements of domains: sampled planes and lines, clouds, comparison of results.
class ExternalInterpolant : public HybridInterpolant {
  public:
    // With `AtCurvedSides`, points beside a domain count as on its side if that is no farther than the flat faces of a
    // curved side lie off. With `AtMovedSides` so they do beside a thin film, too: other results may have a thicker
    // one, and pressure taps are known to a millimetre. With `AtSidesOfParts` the way must be short for the
    // thinnest elements, too, unless the side is round: the part may end there.
    enum class Outside { Undefined, NearestBoundary, AtCurvedSides, AtMovedSides, AtSidesOfParts };

    // So many domains are fluids, and those after them solids. A point in the joint of both lies in the fluid, also
    // when its digits carry it over. Surfaces that were drawn around a solid lie further beside the mesh: their points
    // lie on faces that stand for something round.
    struct Fluids {
        size_t count;
        const Geometry* drawing; // its faces; none for points and lines
    };

    // Looks each point up in the domains, in their order; the first one that holds it counts. `tolerance` is how far
    // outside a domain a point may lie, in percent of the domain's extent; beside small elements it is less. Null when
    // no domain holds any point.
    static std::unique_ptr<ExternalInterpolant> make(const TripletYOLVector& points,
                                                     const std::vector<const Geometry*>& domains,
                                                     Outside outside = Outside::Undefined, float tolerance = 0,
                                                     Fluids fluids = {SIZE_MAX, nullptr});
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ExternalInterpolant>(*this); }

  private:
    ExternalInterpolant() : HybridInterpolant("External Interpolant", "") {}
};

// Each face of a cut shows the value of the element that it was cut from.
class ElementToFaceInterpolant : public Interpolant {
  public:
    struct Entry {
        int set;
        int element;
    };

    explicit ElementToFaceInterpolant(const std::string& domain) : Interpolant("Element To Face Interpolant", domain) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementToFaceInterpolant>(*this); }
    size_t size() const override;
    bool isForFaces() const override { return true; }

    // Face sets follow in the order in which they are first pushed, which must be that of the geometry.
    void pushFace(const std::string& faceSet, int set, int element);
    // The number of elements of each set of the domain, in order: where its values lie in the list of all elements.
    void setElementCounts(const std::vector<size_t>& counts);
    const std::vector<Entry>& getFaceSetData(const std::string& faceSet) const; // empty when there is no such set
    void getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const override;

  protected:
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;

    size_t indexOf(const Entry& entry) const; // among all elements

    std::vector<std::pair<std::string, std::vector<Entry>>> faceSets_;

  private:
    std::vector<size_t> offsets_; // of the element sets
};

// Each face of a region is a face of a boundary of the domain, named by element set, element and local face. Sets go by
// their full names (faceSetName); getFaceSetData also takes the plain name.
class FaceToFaceInterpolant : public Interpolant {
  public:
    struct Entry {
        int set;
        int element;
        int face;
    };

    FaceToFaceInterpolant(const std::string& domain, const std::string& boundary)
        : Interpolant("Face To Face Interpolant", domain), boundary_(boundary) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<FaceToFaceInterpolant>(*this); }
    size_t size() const override;
    bool isForFaces() const override { return true; }
    void changeMeshes(const Rename& rename) override;

    void reserve(const std::vector<std::string>& faceSets, const std::vector<int>& counts);
    void pushFace(const std::string& faceSet, int set, int element, int face);
    const std::vector<Entry>& getFaceSetData(const std::string& faceSet) const; // empty when there is no such set
    void getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const override;

  protected:
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;

  private:
    void gather(const std::vector<Source>& sources, int components, float* out) const override;

    std::string boundary_;
    std::map<std::string, std::vector<Entry>> faceSets_;
    std::vector<std::string> order_; // in which the sets were reserved: that of the geometry
};

} // namespace yol
