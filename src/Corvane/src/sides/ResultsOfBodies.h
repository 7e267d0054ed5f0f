/*
 * Stands in front of another TROVDIImp and answers in its place, so that code which knows only the
 * interfaces meets whole bodies instead of their pieces. What depends on the division into zones
 * has its own code or comes from maps built at construction, and the rest is passed on. Field
 * values aren't stored here but read from the wrapped results on request. Both therefore share
 * their state: a time step set here is set there too.
 */
#pragma once

#include "Corvane/src/sides/WholeBody.h"
#include "yol/DataInterfaceBase/DIGas.h"
#include "yol/DataInterfaceBase/DIGiven.h"
#include "yol/DataInterfaceBase/DIRind.h"
#include "yol/DataInterfaceBase/DIUntoldBoundaries.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

// The results of a CGNS file as they would be if it had each body in one zone, with the path of its first piece. All
// else is told by the file's own results.
class ResultsOfBodies : public TROVDIImp,
                        public trovdi::DIRindSource,
                        public trovdi::DIGasSource,
                        public trovdi::DIGivenSource,
                        public trovdi::DIUntoldBoundaries {
  public:
    // Has to be true before the constructor is called, which takes the same interfaces from the
    // results and throws if one is missing.
    static bool canShow(TROVDIImp& results); // whether they tell all that it takes
    ResultsOfBodies(TROVDIImp& results, const std::vector<std::shared_ptr<WholeBody>>& bodies);

    const std::map<std::string, trovdi::DIDomainInfo>& getDomainInfoMap() const override { return domains_; }
    std::vector<std::string> getDomainNames() const override;
    // The argument makes no difference here: the map was built once, from what the file's results
    // return for false.
    const std::map<std::string, trovdi::DIBoundaryGeometryInfo>& getBoundaryGeometryInfoMap(bool) override {
        return boundaryGeometries_;
    }
    // Domains, nodes and face sets in the answer are numbered and named as in the bodies, and
    // joints between pieces of one body are left out unless they are periodic.
    trovdi::DIJoints getJoints() const override;
    trovdi::DIMeshSize getDomainMeshInfo(const std::string& domain) const override;
    // Has no value as soon as one piece of the body can't be read, whereas the variables below
    // leave just that piece undefined.
    std::optional<std::vector<float>> readVertexCoordinates(const std::string& domain) override;
    trovdi::DIFieldData readVertexVariable(const std::string& name, const std::string& domain, int timestep) override;
    trovdi::DISetValues readElementVariable(const std::string& name, const std::string& domain, int timestep) override;
    // The neighbours are given by their names here. A body itself gets an empty answer; only
    // domains that are no piece have theirs read.
    trovdi::DIRindValues readRind(const std::string& variable, const std::string& domain,
                                  const std::set<std::string>& neighbours) const override;
    // The face set is one of the body's, counted from 1. The answer is empty if the pieces
    // contradict each other.
    trovdi::DIGivenValues readGiven(const std::string& variable, const std::string& domain, int faceSet) const override;

    // --- Of the file

    std::string getCaseName() const override { return results_.getCaseName(); }
    std::string getFileName() const override { return results_.getFileName(); }
    bool hasFileChanged() const override { return results_.hasFileChanged(); }
    trovdi::DIInterfaceType getInterfaceType() const override { return results_.getInterfaceType(); }
    const std::map<int, trovdi::DITransientInfo>& getTransientInfoMap() const override {
        return results_.getTransientInfoMap();
    }
    // Changes the wrapped results themselves, so whoever else uses them sees the new time step as
    // well.
    bool setCurrentTimestep(int timestep) override { return results_.setCurrentTimestep(timestep); }
    int getCurrentTimestep() const override { return results_.getCurrentTimestep(); }
    int getTimestepOfFinalState() const override { return results_.getTimestepOfFinalState(); }
    bool configurationChangedSince(int timestep) const override { return results_.configurationChangedSince(timestep); }
    bool isTransientCase() const override { return results_.isTransientCase(); }
    bool hasMultiConfigurations() const override { return results_.hasMultiConfigurations(); }
    std::vector<std::string> getConfigurationNames() const override { return results_.getConfigurationNames(); }
    std::string getSetting(const std::string& name) const override { return results_.getSetting(name); }
    const std::map<std::string, trovdi::DIBoundaryInfo>& getBoundaryInfoMap() const override {
        return results_.getBoundaryInfoMap();
    }
    const std::map<std::string, trovdi::DIPrimitiveInfo>& getPrimitiveInfoMap() const override {
        return results_.getPrimitiveInfoMap();
    }
    const std::map<std::string, trovdi::DICompositeInfo>& getCompositeInfoMap() const override {
        return results_.getCompositeInfoMap();
    }
    const std::map<std::string, trovdi::DIResultsSurfaceInfo>& getSurfaceInfoMap() const override {
        return results_.getSurfaceInfoMap();
    }
    std::vector<trovdi::DIDomainInterfaceInfo> getPeriodicInfo() const override { return results_.getPeriodicInfo(); }
    bool hasMovingVertices(const std::string& domain) override { return results_.hasMovingVertices(domain); }
    trovdi::DIFrameMotion getFrameMotion(const std::string& domain) const override {
        return results_.getFrameMotion(domain);
    }
    const std::map<std::string, trovdi::DITurboComponentInfo>& getTurboComponentInfoMap() const override {
        return results_.getTurboComponentInfoMap();
    }
    bool isTwoDimensional() const override { return results_.isTwoDimensional(); }
    const std::map<std::string, trovdi::DIVariableInfo>& getVariableInfoMap() const override {
        return results_.getVariableInfoMap();
    }
    // The path of a body is also that of one of its pieces. This and the other questions about a
    // domain that are passed on unchanged are thus answered for that piece alone.
    bool hasVariable(const std::string& name, const std::string& domain) const override {
        return results_.hasVariable(name, domain);
    }
    int getVariableLocationFlags(const std::string& name) const override {
        return results_.getVariableLocationFlags(name);
    }
    bool variableScatteringNeeded(const std::string& domain) const override {
        return results_.variableScatteringNeeded(domain);
    }
    std::vector<std::string> getPhases(int kind, const std::string& domain) const override {
        return results_.getPhases(kind, domain);
    }
    bool isSolid(const std::string& domain) const override { return results_.isSolid(domain); }
    bool mayBeSolid(const std::string& domain) const override { return results_.mayBeSolid(domain); }
    bool hasLengthUnits() const override { return results_.hasLengthUnits(); }
    double getHeatCapacityRatio(const std::string& domain, double gasConstant) const override {
        return gases_.getHeatCapacityRatio(domain, gasConstant);
    }
    const std::set<std::string>& getUntoldBoundaries() const override { return untold_.getUntoldBoundaries(); }
    bool areAllCalledWalls() const override { return untold_.areAllCalledWalls(); }
    // This and the sets below are handed out by reference to be changed. They belong to the
    // wrapped results, so what is added through this object is still there when it is gone.
    std::set<std::string>& getShutBoundaries() override { return untold_.getShutBoundaries(); }
    std::set<int>& getTimestepsLookedAt() override { return untold_.getTimestepsLookedAt(); }
    std::set<std::string>& getPassedBoundaries() override { return untold_.getPassedBoundaries(); }
    void tellBoundaryType(const std::string& boundary, const std::string& type) override {
        untold_.tellBoundaryType(boundary, type);
    }

  private:
    // Both pointers are set or both are null. They point into bodies that this object doesn't own.
    struct Place { // none for a domain that is no piece
        const WholeBody* body = nullptr;
        const WholeBody::Piece* piece = nullptr;
    };
    Place find(const std::string& domain) const;
    // What a domain of the file and its face sets are called here.
    const std::string& findName(const std::string& domain) const;
    int findFaceSet(const std::string& domain, int faceSet) const;

    // The five references are views of one and the same object, which has to outlive this one. The
    // constructor sets them in this order and copies the domains from it last.
    TROVDIImp& results_;
    const trovdi::DIRindSource& rinds_;
    const trovdi::DIGasSource& gases_;
    const trovdi::DIGivenSource& given_;
    trovdi::DIUntoldBoundaries& untold_;
    // By the path in the file, with an entry for each piece, the one that lends the body its path
    // included. It has to be complete before names or face sets are translated.
    std::map<std::string, Place> places_;
    // Copies from the time of construction, already joined by body: if the wrapped results change
    // their lists later, these don't follow.
    std::map<std::string, trovdi::DIDomainInfo> domains_;
    std::map<std::string, trovdi::DIBoundaryGeometryInfo> boundaryGeometries_;
};

} // namespace yol
