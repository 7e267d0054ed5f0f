#pragma once

#include "yol/Geometry/Interpolant.h"

namespace yol {

// Each element of a part of the domain is one of the domain's, and has its value.
class ElementInterpolant : public Interpolant {
  public:
    static constexpr const char* name = "Element Interpolant";

    ElementInterpolant(const std::string& domain, std::vector<int> elements) // counted through all sets of the domain
        : ElementInterpolant(name, domain, std::move(elements)) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementInterpolant>(*this); }
    size_t size() const override { return elements_.size(); }
    const std::vector<int>& getElements() const { return elements_; }
    void getInternalData(size_t element, HybridInterpolantData& data, std::string& domain) const override;

  protected:
    ElementInterpolant(const char* ownName, const std::string& domain, std::vector<int> elements)
        : Interpolant(ownName, domain), elements_(std::move(elements)) {}
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;

  private:
    std::vector<int> elements_;
};

// Each face of a boundary has the value of the element behind it.
class ElementsBehindFaces : public ElementInterpolant {
  public:
    ElementsBehindFaces(const std::string& domain, std::vector<int> elements)
        : ElementInterpolant("Elements Behind Faces", domain, std::move(elements)) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsBehindFaces>(*this); }
    bool isForFaces() const override { return true; }
};

} // namespace yol
