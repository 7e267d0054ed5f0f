#pragma once

#include "yol/Geometry/Geometry.h"

#include <optional>

namespace yol {

// The geometry of a surface of the results. Variables come from the surface itself; those that the solver didn't write
// for it, from the domains around it.
class ResultsSurfaceGeometry : public Geometry {
  public:
    static void registerType(); // as "ResultsSurfaceGeometry"
    std::unique_ptr<Geometry> newGeometry() const override;
    bool hasOwnValues() const override { return true; }
    const Variable* getOwnVariable(const std::string& name) override; // null when the solver wrote none for it
    bool buildInterpolants() override;
    // The file's number of each face, for results that lie on faces.
    void setFileOrder(std::vector<int> faces) { facesInFile_ = std::move(faces); }
    // See EnclosedBodies::findShareBefore. None until somebody needs it.
    void setShareInBody(double share) { shareInBody_ = share; }
    std::optional<double> getShareInBody() const { return shareInBody_; }

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override;

  private:
    Variable* makeComponent(const std::string& name);
    Variable* readVariable(const std::string& name);
    void readFaceVariable(const std::string& name);
    Variable* keep(const std::string& name, FieldValues values, int components, VarLocation location);
    Variable* makeUndefinedVariable(const std::string& name);

    std::vector<int> facesInFile_;
    std::optional<double> shareInBody_;
};

} // namespace yol
