#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Geometry/GeometryAPI.h"
#include "yol/Geometry/GeometryTypes.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

class ColourMap;
class GraphicObject;
class Variable;
struct Colour;
struct DomainNameListParserIF;
struct GraphicTransformerIF;

// An object that has geometry and is shown in the viewer: base of all locations, plots and regions.
//
// It keeps one geometry for each domain, under the domain's path. The empty path stands for geometry that belongs to no
// single domain (sampled surfaces, lines over several domains). A calculation (see GeometricCalcFunc) builds the
// geometry on the event "geometry"; "render" hands it to the viewer.
//
// Hidden objects are built only when somebody asks for their geometry.
class GeometricZAQObject : public ZAQObjectClass<GeometricZAQObject> {
  public:
    GeometricZAQObject();
    ~GeometricZAQObject() override;

    // What a name or path means where an object of the kind is wanted (ObjectNames.h); null when there is none.
    static GeometricZAQObject* find(const std::string& nameOrPath, const std::string& kind = "geometry");

    // --- Domains
    virtual std::vector<std::string> getDomainNameList() const; // those that the object is meant for
    std::vector<std::string> getAvailableDomainNameList() const;
    std::vector<std::string> getMissingDomains() const; // that are in no open case
    std::vector<std::string> getDomainList() const;     // those for which it has geometry, sorted
    bool isAvailable() const { return available_; }
    bool isAvailable(const std::string& domain) const;
    virtual int getNumCopies() const { return 0; } // of a domain's mesh (see SupplementaryGeometryUtilities)
    static void setDomainNameListParser(DomainNameListParserIF* parser);

    // --- Geometry. Pointers are valid until the object's next event
    virtual std::vector<Geometry*> getGeometry();                // all; builds when needed
    virtual Geometry* getGeometry(const std::string& domain);    // null when there is none; builds when needed
    virtual std::vector<Geometry*> getGeometryInStorage() const; // as it is, never builds
    virtual Geometry* getGeometryInStorage(const std::string& domain) const;
    void setGeometry(const std::string& domain, GeometryAutoPtr geometry); // replaces; null removes
    virtual void deleteGeometry(const std::string& domain);
    virtual void deleteAllGeometry();
    // Frees the geometries whose domain is no longer in the list or available, or whose mesh was built anew.
    void deleteRedundantGeometries();
    virtual bool hasGeometry() const; // in the storage
    // In the joint of domains each face of a cut belongs to one of them. Here are the parts of the others as they were,
    // for objects on the cut that leave that one out. Changed only together with the geometry.
    using WholeParts = std::map<std::string, GeometryAutoPtr>;
    const WholeParts& getWholeParts() const { return wholeParts_; }
    void setWholeParts(WholeParts parts);
    // Builds now, if anything changed, without drawing. For auxiliary objects: set parameters, call this, read the
    // geometry.
    void computeObjectGeometry();
    // Whoever builds it says why it is empty or has no values. Without a reason the user is told only that it is empty;
    // an empty one keeps quiet.
    void setReasonIfEmpty(const MessageText& reason) { reasonIfEmpty_ = reason; }

    // --- Variables and colour
    std::vector<Variable*> getVariable(const std::string& name);                       // of the domains that have it
    virtual Variable* getVariable(const std::string& name, const std::string& domain); // null when there is none
    Variable* findVariable(const std::string& name); // of some domain that has it; null when none has
    virtual void deleteVariable(const std::string& name);
    virtual void deleteAllVariables();

    std::string getColourMode() const;                 // "Constant", "Variable", "Use Plot Variable" ...
    virtual std::string getColourVariableName() const; // "" for a constant colour
    virtual VarType getColourVariableType() const;
    virtual std::pair<float, float> getColourVariableRange(); // in base units
    // The values of its lines, if it has any. With bands, each has one colour between two of them; else colours run
    // into each other.
    virtual std::vector<float> getLevels() { return {}; }
    virtual bool hasBands() const { return false; }
    // A value of the variable that the user has written. Throws data::invalid when its units are those of something
    // else.
    static float getFloatValueOf(const std::string& variable, const ZAQObject& holder, const std::string& parameter);
    std::string getRangeKind() const; // of its colours: "Global", "Local" or "User Specified"
    // Over which "Global" ranges go: those that there were when its figure was made. "": all.
    std::string getCasesOfRanges() const;
    // rangeKind "Global": of the variable object; "Local": over this object; "User Specified": "Min" and "Max".
    std::pair<float, float> getVariableRangeForType(const std::string& rangeKind, const std::string& variable,
                                                    VarType type, VarLocation location);
    Colour getColour(const std::string& parameter) const;
    Triplet getTriplet(const std::string& parameter) const; // throws yol::data::invalid unless it holds three numbers

    // --- Events: the share that all types have in common. See GeometricCalcFunc
    virtual void topSchedulerFired();
    virtual void geometrySchedulerFired();
    virtual void colourSchedulerFired();
    virtual void symbolSchedulerFired();
    virtual void render(); // one graphic for each geometry, coloured as the parameters say
    void updateDefaultLegend();

    // --- Viewer
    void purgeFromViewer();                                          // everything of this object
    void deleteFromViewer(const std::string& domain, int subObject); // "__ALL DOMAINS__"; -1 for all sub-objects
    // What must go to the viewer at the next render.
    enum RenderNeed { nothing = 0, attributes = 1, geometry = 2, everything = 3 };
    void setRenderNeed(int need) { renderNeed_ = need; }
    bool doesGraphicsUpdateNeedGeometry() const { return renderNeed_ >= geometry; }
    void draw(GraphicObject* graphic); // adds movement and copies, then shows it
    // Sets faces, lines, light, texture: all parameters of drawing but the colours.
    void applyRenderParameters(GraphicObject& graphic) const;
    // Sets colour map, mode, range and the colours of undefined values and lines.
    void applyColours(GraphicObject& graphic, const std::string& domain);
    bool isVisible(bool checkViews) const; // the parameter "Visibility"; with checkViews also some view's list
    void setUseVisibility(bool use) { useVisibility_ = use; }
    static void setGraphicTransformer(GraphicTransformerIF* transformer);

  protected:
    // Parameters and settings; neither geometry nor caches.
    void copyInternals(GenericZAQObject& target) const override;

    bool available_ = true;
    std::string domainListParameter_ = "Domain List";
    int renderNeed_ = everything;

  private:
    friend class GeometricCalcFunc;
    void buildNow(const char* event); // although the object is hidden
    void noteGeometryRead() const;
    void bringUpToDate();
    void tellOfMissingDomains() const;
    void tellIfEmpty() const;
    void forgetAboutValues();
    std::pair<float, float> getLocalRange(const std::string& variable, VarType type, VarLocation location);

    struct Stored {
        GeometryAutoPtr geometry;
        uint64_t domainRevision = 0; // of the mesh that it was cut from
    };
    std::map<std::string, Stored> geometries_;
    WholeParts wholeParts_;
    std::optional<MessageText> reasonIfEmpty_;
    using Built = std::pair<decltype(geometries_), WholeParts>;
    using RangeKey = std::tuple<std::string, VarType, VarLocation>;
    std::map<RangeKey, std::pair<float, float>> localRanges_;
    std::map<std::string, std::optional<std::string>> domainsWith_; // by variable: one, for findVariable()
    bool useVisibility_ = true;
    bool postponed_ = false; // hidden while its geometry was due
    bool demanded_ = false;  // being built although hidden
};

} // namespace yol
