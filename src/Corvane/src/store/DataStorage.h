#pragma once

#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/Utilities/FileStamp.h"

namespace yol {

class DomainGeometry;
class DomainTransformer;
class GenericZAQObject;
class OpenCases;
class TROVDIImp;
class ZAQObject;

// The engine's one store of results: the meshes of all loaded domains and the variables on them. What isn't there yet
// is read from the results file when somebody asks for it.
//
//     Geometry* duct = DataStorage::instance()->getGeometry("/DATA READER/CASE:Case duct/DOMAIN:Duct");
//     Variable* pressure = DataStorage::instance()->getVariable("Pressure", duct->getName());
class DataStorage : public DataStorageBase {
  public:
    static DataStorage* instance(); // made at first use
    void setOpenCases(OpenCases* cases) { cases_ = cases; }

    // --- Meshes

    Geometry* getGeometry(const std::string& path) override; // reads it when its domain is available; null without one
    Geometry* getGeometryInStorage(const std::string& path) const;
    DomainGeometry* getDomainGeometry(const std::string& path); // getGeometry, when it is the mesh of a domain
    std::vector<Geometry*> getDomainBoundaryGeometries(const std::string& domain);
    std::set<std::string> getLoadedDomains() const { return getLoadedDomainsForCase(""); }
    std::set<std::string> getLoadedDomainsForCase(const std::string& caseName) const;
    Extents getExtents(const std::set<std::string>& domains); // the box around their meshes
    // Moves the stored meshes of a case to where they are at its current timestep, with all regions on them.
    // `moved`: domains placed anew as a whole; `reread`: those whose vertices came from the file. No domains: all.
    void updateDomainVertices(const std::string& caseName, const std::set<std::string>& domains,
                              std::set<std::string>& moved, std::set<std::string>& reread);

    // The mesh of a vibrating blade row comes from the file as it stood at one phase of the period, and that of a copy
    // from its domain: moves its vertices to where they are at the current phase. False for other meshes, which stay.
    bool followVibration(const std::string& path, TripletYOLVector& vertices);
    static bool vibrates(const std::string& domain);

    // --- Variables

    Variable* getVariable(const std::string& name, const std::string& domain, bool isExpression = false) override;
    // Whether moved copies of a domain have values of their own, which follow from places or components. They share all
    // other scalars with their domain; vectors only turn.
    bool isOwnInCopies(const std::string& variable, const std::string& domain);
    std::vector<DIVarKey> getVariablesInDomain(const std::string& domain);
    // What all results have in common of a variable, such as its units. It doesn't tell how the values are made.
    GenericZAQObject* getVariableObject(const std::string& nameOrPath);
    // Whether results have a variable of their own: in their file, perhaps as a component, or worked out by the program
    // as the radius in a machine.
    static bool isOfResults(const std::string& name, const TROVDIImp& results);
    // What makes the values in a domain or case: where its results lack a variable that others bring, the user's
    // formula of that name.
    GenericZAQObject* getVariableObjectIn(const std::string& domain, const std::string& name);
    // Whether a domain may have values of it. All open cases share the objects of variables, but each file has its own
    // variables: ask this where another one can take the place of what is missing.
    bool hasVariableObjectIn(const std::string& domain, const std::string& name);
    // That formula; null when there is none, and when it can't count as it has other units.
    GenericZAQObject* getFormulaForOthers(const std::string& name);
    // Whether coordinates round an axis make it, as a radius or an axial velocity.
    static bool isOfMachine(const ZAQObject& variable);
    // The variables that the values of another one are made of. A frozen copy has its own.
    static std::set<std::string> getSources(const ZAQObject& variable);
    bool hasVariableObject(const std::string& nameOrPath) override { return getVariableObject(nameOrPath) != nullptr; }
    // Gives the key of the copy (FrozenCopies). `evaluate` finds what an expression is within elements.
    using ElementEvaluation = std::unique_ptr<Variable>(const std::string& name, DomainGeometry&, TROVDIImp&);
    std::string freezeVariable(const std::string& name, ElementEvaluation* evaluate);
    // Gives a boundary the values that it had itself when the variable was frozen. False when it had those of its
    // domain.
    bool addFrozen(const std::string& name, Geometry& boundary, VarLocation location);

    enum ClearOptFilter {
        ClearResultsVariables = 0x01, // ordinary ones, differences of cases among them
        ClearSystemVariables = 0x02,  // coordinates, lengths, areas ...
        ClearCylindricalTurboVariables = 0x04,
        ClearOtherGeneratedVariables = 0x08,
        ClearDifferenceVariables = 0x10,
        ClearFourierCoefficientVariables = 0x20, // they stay without this
        ClearAllVariables = 0x2F                 // but for those that a text file brought
    };
    // So that its values are made anew when somebody asks for them. What was read from a file that has changed since
    // stays, as nothing could take its place, and the user is told.
    void forgetVariable(const std::string& name);
    void clearVariables() { clearVariables(ClearAllVariables); }
    void clearVariables(int filter, const std::string& domain = ""); // of one domain, or of all

    // What a domain has of a variable whose values lie in the elements of a case.
    struct Field {
        const DomainGeometry* mesh;
        Variable* variable;
        bool hasNodes; // with values at them, which others take where they touch it
    };
    // Gives the nodes and the boundaries their values, in all domains together, as these may touch.
    using Scattering = void(const std::vector<Field>& fields, TROVDIImp& results);
    void setScattering(Scattering* scattering) { scattering_ = scattering; }

    void readCustomVariables(); // from the files that TROVPOST_CUSTOM_VARIABLES names, where they have changed

    // --- Flows

    // One value for each edge of the domain's mesh, owned by the store; empty phase: all phases. Null when unavailable.
    const FloatYOLVector* getMassFlow(const std::string& domain, const std::string& phase);
    void getMassFlow(FloatYOLVectorConcrete& values, const Interpolant* interpolant, const std::string& phase);
    // The flow that the solver wrote for a boundary, now stored on its geometry; null when there is none.
    Variable* getBoundaryFlow(const std::string& name, Geometry* geometry, VarLocation location);
    std::string findVolumeFraction(const std::string& phase, const std::string& domain); // the variable's name
    // Shares each face's value among its nodes, so that the sum stays.
    static void scatterFaceFluxesToNodes(const Geometry& geometry, const FloatYOLVector& faceValues,
                                         FloatYOLVector& nodeValues);

    // --- Phases and cases

    std::vector<std::string> getPhases(int kind, const std::string& domain) override; // no domain: of all
    std::vector<std::string> getFluids();
    bool isFluid(const std::string& name) override; // also a material of particles
    bool isMultiPhase(const std::string& domain);
    const TROVDIImp* getDIImp(const std::string& objectPath);
    DomainTransformer* getDomainTransformer() const;
    void transformVectorDirections(const std::string& domain, TripletYOLVector& vectors) const;

  private:
    DataStorage();

    std::unique_ptr<Variable> makeExternalVariable(const std::string& name, const std::string& domain) override;
    void makeHybridVariable(const std::string& name, const std::string& domain, Variable* variable) override;
    std::unique_ptr<Variable> loadVariable(const std::string& name, const std::string& domain, bool& undefined);
    void scatterToNodes(Variable& variable, const std::string& domain); // and on the other domains of the case
    std::unique_ptr<Variable> getFrozen(const GenericZAQObject& variable, const std::string& domain);
    std::unique_ptr<Variable> makeView(const std::string& name, const std::string& domain);

    OpenCases* cases_ = nullptr;
    Scattering* scattering_ = nullptr;
    std::map<DIVarKey, std::unique_ptr<FloatYOLVector>> massFlows_; // by phase and domain
    struct UserVariableFile {
        FileStamp stamp;
        std::set<DIVarKey> variables;
    };
    bool isUpToDate(const std::string& path, const UserVariableFile& file); // with all its variables there
    std::map<std::string, UserVariableFile> userVariableFiles_;             // by path
    std::vector<Variable*> beingMade_;        // shown to those who help, though their nodes aren't finished
    std::set<std::string> changedCases_;      // whose files have changed since, as the user was told
    std::map<DIVarKey, uint64_t> turnedFrom_; // for vectors on copies of domains: the revision of the domain's values
};

} // namespace yol
