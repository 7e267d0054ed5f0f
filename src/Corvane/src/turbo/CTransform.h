#pragma once

#include "Corvane/src/regions/Periods.h"
#include "Corvane/src/turbo/BladeAlignedMesh.h"
#include "Corvane/src/turbo/BladeRows.h"
#include "Corvane/src/turbo/DomainCoordinates.h"
#include "yol/DataInterfaceBase/DIMotionInfo.h"
#include "yol/Geometry/GeomTransformer.h"
#include "yol/ZAQCore/Reads.h"

#include <map>

namespace yol {

class ZAQObject;

// The cylindrical and turbo coordinates of one case. They follow the parameters of its DOMAIN objects, which so hold
// all that a state needs. A domain is named by its path, or by that of one of its copies.
//
// Theta counts from the point that the user has given, else from where the domains begin in their file, or the blade
// rows where these are known: a rotor turns through it, and whenever somebody asks first, the answer is the same.
class CTransform {
  public:
    enum class ConversionType { Turbo, Cylindrical };

    explicit CTransform(std::string caseName) : caseName_(std::move(caseName)) {}

    // --- Following the parameters. Cheap when nothing has changed, and then false. Faults are reported, once.

    bool concerns(const ZAQObject& domain) const; // it asks for an axis, or has had one until now
    // Of all domains, for they share the origin of theta. Only this one's parameters can have changed.
    bool updateAxes(ZAQObject& changed);
    bool updateComponents(ZAQObject& domain);
    // Where the results don't tell how the copies of a domain turn, its walls tell the axis, and the names of its
    // periodic sides the pitch.
    void prepareCopies(const ZAQObject& domain);
    void forgetFailures(const std::string& domain); // so that the next update tries again
    void beginThetaHere();                          // where the domains begin now: writes the user's point

    // What was found because the user has given no point.
    bool hasFoundZeroTheta(const std::string& domain) const;
    double getThetaOffset();

    // The initialised domains that make up one component with this one, itself among them. For a copy, theirs with the
    // same number.
    std::vector<std::string> getBlocks(const std::string& domain) const;
    std::vector<std::string> getMeshes(const std::string& domain) const; // of all of them, and of all their copies

    // A file that names no components may hold ducts and volutes, too: no fault, unless the user asks for one.
    bool isOutside(const std::string& domain) const;

    // --- Converting

    // No domain, no component: any.
    bool isInitialized(const std::string& domain, ConversionType type, const std::string& component = "") const;
    std::optional<DomainCoordinates> getCoordinates(const std::string& domain); // none without an axis
    // For values of "Theta": where a passage lies across the seam, they go on beyond it.
    CTransformImp_XYZ2ART getThetaAxis(const std::string& domain);
    // For points that belong to no single domain: all components about the first axis.
    std::optional<DomainCoordinates> getMachineCoordinates();
    // Made at the first request. Null without a blade, and when its edges can't be found, which is reported.
    const BladeAlignedMesh* getBladeAlignedMesh(const std::string& domain, BAStreamwiseLocationType type);

    // Of the meshes of a domain and its copies, or of several: the values that "Theta" has there, and the arc that they
    // fill, which goes on where it passes the seam.
    ThetaRange getThetaRange(const std::vector<std::string>& domains);
    ThetaRange getThetaArc(const std::vector<std::string>& domains);

  private:
    // What the parameters of a domain said when they were read last.
    struct AxisSettings {
        Triplet from, to;
        std::optional<Triplet> zeroTheta; // the user's point
        bool isFromFile = false;

        bool operator==(const AxisSettings&) const = default;
    };
    struct Component {
        std::string settings;
        std::unique_ptr<CTransformImp_XYZ2MTS> converter; // null: it has failed
    };
    struct Domain {
        bool isAxisSought = false; // since its results name none
        std::optional<AxisSettings> settings;
        std::optional<CTransformImp_XYZ2ART> cylindrical;
        GeomTransformer placement; // of the domain when it got its axis
        std::map<std::string, Component> components;
        uint64_t meshShape = 0; // from which the components were made
        std::map<BAStreamwiseLocationType, std::optional<BladeAlignedMesh>> bladeAligned;
    };

    const Domain* findDomain(const std::string& path) const;
    std::vector<ZAQObject*> getDomainObjects() const;
    std::set<std::string> findMetalOfCase() const;
    std::set<std::string> findMetal() const;                // domains beside the flow: theta begins where that does
    using Axes = std::vector<const CTransformImp_XYZ2ART*>; // of the domains before one, each line once

    const Periods::TurningSides& getTurningSides();
    bool lacksAxis(const ZAQObject& domain);
    bool hasKnownAxis(ZAQObject& domain);
    void findMissingAxis();
    bool updateAxis(ZAQObject& object, const Axes& earlier, bool mayHaveChanged);
    const trovdi::DIRotationAxis* findAxisFromFile(const ZAQObject& domain);
    AxisSettings readAxisSettings(ZAQObject& object, const Domain& domain);
    void setAxis(ZAQObject& object, Domain& domain, const Axes& earlier);
    void shareZeroTheta(const Domain& from);
    Triplet findZeroTheta(const ZAQObject& object, const CTransformImp_XYZ2ART& axis) const;
    void settleTheta();
    ThetaSectors getSectors(const std::vector<std::string>& domains);
    bool isPartOfWheel(const std::string& domain);
    double getTurnsToFlow(const std::string& domain, double middle);
    static ThetaSectors getSectorsInFile(const std::string& domain, const CTransformImp_XYZ2ART& axis);
    void updateRows(const ZAQObject& object);
    std::string describe(const ComponentSettings& component) const;
    std::map<std::string, Component> makeComponents(const std::vector<ComponentSettings>& wanted,
                                                    const std::set<std::string>& known);
    Component makeComponent(const ComponentSettings& settings);
    void tellWhyOutside(const std::vector<ComponentSettings>& blocks) const;
    bool tellComponents(ZAQObject& object, const Domain& domain, bool isChanged);
    void settleOrder();
    std::optional<CTransformImp_XYZ2ART> getAxis(const std::string& path);

    std::string caseName_;
    std::map<std::string, Domain> domains_;
    std::optional<BladeRows> rows_;
    Periods::TurningSides turningSides_;
    Reads::Stamp sidesRead_;            // from the boundaries
    std::vector<std::string> unsure_;   // domains that have one of several axes by a guess, still to be told
    bool areSidesNamed_ = false;        // by their own names, for the copies
    bool isOrdered_ = false;            // the components know their positions in the machine
    std::string arrangement_;           // the options by which the components stand behind each other
    std::optional<double> thetaOffset_; // none: the origin of theta is to be found when it is next needed
    std::map<std::string, std::pair<uint64_t, ThetaSectors>> sectors_; // by mesh, with its revision
};

} // namespace yol
