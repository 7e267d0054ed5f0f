#pragma once

#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace yol {

class Interpolant;

// The flows of the two compared cases that only walls and solids keep apart, as those of a heat exchanger or on both
// sides of a sheet, whatever domains they are cut into. Each is compared with itself: where a wall between two has
// moved, what the other case has in the same place may be the other flow.
class SeparateFlows {
  public:
    static std::shared_ptr<const SeparateFlows> find(); // kept as long as the meshes stay as they are
    SeparateFlows();                                    // of both cases as they are now
    bool isAny() const { return !numbers_.empty(); }
    bool haveMoved() const { return haveMoved_; } // so that one lies where the other case has another one

    // The flow in which each point lies that takes its values from a domain of either case. It has one number in both;
    // -1 where nothing tells which it is, and in solids.
    std::vector<int> listFlows(const Interpolant& points) const;
    std::span<const int> getFlows(const std::string& domain) const; // of its nodes; empty for solids
    // The points, of which these are the flows, that a way to the other case leads into another one.
    std::vector<size_t> findThoseInOthers(const std::vector<int>& flows, const Interpolant& way) const;

  private:
    std::map<std::string, std::vector<int>> numbers_; // by domain
    bool haveMoved_ = false;
};

inline bool areApart(int flow, int other) {
    return flow >= 0 && other >= 0 && flow != other;
}

} // namespace yol
