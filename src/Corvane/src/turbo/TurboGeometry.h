#pragma once

#include "Corvane/src/turbo/CircumferentialAverages.h"
#include "yol/GeomDataAccess/FunctionTotals.h"
#include "yol/Geometry/CutPart.h"

namespace yol {

class TurboGeometricZAQObject;

// The geometry of a turbo surface or line in one domain. Its turbo coordinates are those of its own points, also where
// these lie within a blade; its circumferential averages ("Pressure ACA on Line 1") are made when they are asked for.
class TurboGeometry : public CutPart, public BorrowerIF {
  public:
    using CutPart::CutPart;
    std::unique_ptr<CutPart> makeShared(Geometry&& rest) const override;

    void deleteAverages();
    bool hasOwnValues() const override { return true; }
    const Variable* getOwnVariable(const std::string& name) override;
    std::string findBorrowedAlone(const std::vector<std::string>& variables) const override;

    TurboPlaces places;                     // of its vertices; found at the first request unless its builder knows them
    std::optional<float> exactSpan;         // of a slice, whose facets lie a little beside it
    std::vector<AveragingStation> stations; // for averages by area and mass; without any there are none

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override;

  private:
    Variable* makeAverage(const AverageName& name);
    std::unique_ptr<Variable> averageByLength(const std::string& variable, int count);
    std::unique_ptr<Variable> borrowAverage(const AverageName& name, TurboGeometricZAQObject& line) const;
    Variable* keep(const std::string& name, std::unique_ptr<Variable> values);

    std::unique_ptr<CircumferentialLines> circles_;
};

// Gives a geometry the values that domains have at its vertices; outside of them they are undefined.
void lookUpInDomains(Geometry& geometry, const std::vector<std::string>& domains);

} // namespace yol
