#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceBase/DIMotionInfo.h"
#include "yol/DataInterfaceBase/EdgeMap.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

namespace yol {

// Flows that the solver integrated over the edges and boundary faces of its mesh.
class FlowReader {
  public:
    explicit FlowReader(const OpenCase& open) : open_(open) {}

    // `baseName`, and with the names of phases that have flows of their own in front; nothing without such flows.
    std::vector<std::string> names(trovdi::DIFlowType, const std::string& baseName) const;

    // One value an edge, positive from the lower to the higher vertex. `fractions`: the phase's volume fraction at each
    // vertex, for flows that the file has for the mixture alone. Throws "not found" when the file has none.
    FieldValues edgeFlow(trovdi::DIFlowType, const OpenCase::DomainPlace&, const std::string& phase,
                         const trovdi::EdgeMap&, const std::vector<float>& fractions) const;

    // False when there are none for this face set. coefficient: -1, or the number of a Fourier part.
    bool boundaryFlow(trovdi::DIFlowType, const OpenCase::DomainPlace&, const std::string& phase,
                      const trovdi::DIFaceSet&, int coefficient, trovdi::DIFlowData&) const;

  private:
    struct Source {
        OpenCase::Field field;
        bool isMixture = false; // while one of several phases was asked for
    };
    Source find(trovdi::DIFlowType, const OpenCase::DomainPlace&, const std::string& phase, const std::string& where,
                const std::string& ending) const;

    const OpenCase& open_;
};

} // namespace yol
