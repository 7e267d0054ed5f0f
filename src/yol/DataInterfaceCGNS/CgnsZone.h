#pragma once

#include "yol/DataInterfaceCGNS/CgnsSection.h"
#include "yol/DataInterfaceCGNS/CgnsUnits.h"
#include "yol/Utilities/FieldValues.h"

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>

namespace yol {

// What a file holds and can't be shown: names, by the reason.
using CgnsOmissions = std::map<std::string, std::set<std::string>>;

// A zone of a CGNS file: its elements, boundaries and solutions; everything but the large arrays.
struct CgnsZone {
    using Size = std::array<int, 3>;

    // A part of the zone's surface.
    struct Patch {
        // remainingFaces: the outer faces that belong to no other patch. front, back: the planes of a layer.
        enum class Source { points, remainingFaces, front, back };

        std::string name;
        std::string type{}; // "WALL", "INLET" …; "INTERFACE" for joints
        Source source = Source::points;
        std::vector<std::string> families{};
        std::vector<int> points{}; // indices or numbers from 1: a list, or the two ends of a range
        bool isRange = false;
        std::string location = "Vertex"; // of the points
        bool isSection = false;          // whose faces the file lists without a condition
        const CgnsNode* node = nullptr;  // of the condition or the joint
        // Of a joint, which has its other side in the donor.
        bool isOneToOne = false; // the faces there are the same as here
        std::string donorZone{}, donorLocation = "Vertex";
        std::vector<int> donorPoints{};
        bool isDonorRange = false;
        std::vector<int> transform{}; // of ranges: the axis there, from 1, for each here; below 0 it runs backwards
        int periodicKind = 0;         // 1 translational, 2 rotational, about the axis
        float centre[3] = {}, rotation[3] = {};
        bool isMixingPlane = false;  // each side was told the means of the other one
        bool isFrictionless = false; // a wall along which the flow slips

        bool isAtVertices() const { return location == "Vertex"; }
        bool isWall() const { return type == "WALL"; }
        // The lowest and the highest number of an unstructured zone's range: files give them either way round.
        std::pair<int, int> range() const { return std::minmax(points[0], points[1]); }
        // Calls visit(number) for each of such a zone's numbers, up to the last that it has.
        template <class F>
        void forNumbers(int last, F visit) const {
            if (isRange)
                for (int number = std::max(range().first, 1); number <= std::min(range().second, last); ++number)
                    visit(number);
            else
                for (const int number : points)
                    if (number >= 1 && number <= last)
                        visit(number);
        }
    };
    struct Solution {
        const CgnsNode* node = nullptr;
        bool isAtCells = false;
        std::vector<const CgnsNode*> fields;
        bool isConstant = true;   // it belongs to no step in particular
        std::set<size_t> steps{}; // else to these, from 0
        CgnsUnits unitsAround{};  // of the zone and the base that it stands in

        const CgnsNode* field(const std::string& name) const;
    };

    // Of the frame in which the flow of a rotor is told.
    struct Rotation {
        const CgnsNode* node;
        std::array<float, 3> centre, rate;
    };

    CgnsZone() = default;
    CgnsZone(const CgnsFile&, const CgnsNode& base, const CgnsNode& zone, CgnsOmissions&);

    std::string name;
    const CgnsNode *base = nullptr, *node = nullptr;
    std::vector<std::string> families;
    bool isStructured = false;
    int dimension = 3;                                 // of its cells
    Size vertexSize = {1, 1, 1}, cellSize = {1, 1, 1}; // one number for unstructured zones
    // Of the three that the file counts along in a sheet, the axis with a single vertex: it has no place here.
    int flatAxis = noAxis;
    static constexpr int noAxis = 3;
    std::vector<CgnsSection> sections; // by element number
    std::vector<Patch> patches;
    std::vector<Solution> solutions;
    std::set<size_t> steps;                  // at which the zone is there, from 0; empty: at all
    std::vector<const CgnsNode*> gridOfStep; // empty when the vertices stand still
    std::optional<Rotation> rotation;        // none for one that stands still
    bool mayTurnInRadians = false;           // though the file has angles in degrees
    bool isOverset = false;                  // it is meant to overlap others, as the file says
    std::string marksOfHoles;                // the field that is 0 where the zone holds no results; "" for none
    // A plane zone becomes one layer of cells: a second copy of its vertices follows the first, moved along this axis.
    int layerAxis = -1;
    double layerThickness = 0;
    // The outer faces of its mesh, for joints that lead here: found once, when one of them asks.
    struct OuterFaces {
        std::once_flag areKnown;
        std::vector<std::vector<int>> corners; // from 1, of each the lowest first; ascending
    };
    std::shared_ptr<OuterFaces> outerFaces = std::make_shared<OuterFaces>();

    bool isLayer() const { return layerAxis >= 0; }
    int64_t vertices() const { return int64_t(vertexSize[0]) * vertexSize[1] * vertexSize[2]; } // in the file
    int64_t cells() const { return int64_t(cellSize[0]) * cellSize[1] * cellSize[2]; }
    int64_t meshVertices() const { return vertices() * (isLayer() ? 2 : 1); }
    std::vector<int> withoutFlatAxis(std::vector<int> indices) const;
    // Turns the numbers that the file has for elements into those here. False where it means several sections: none has
    // this name, and more than one has all these numbers.
    bool separateNumbers(std::vector<int>& numbers, const std::string& location, const std::string& section) const;
    std::vector<int> readRind(const CgnsFile&, const CgnsNode& parent) const; // planes at both ends of each axis
    // The number, from 0, of what stands at an index, from 1, in a structured zone.
    int vertexAt(const Size& index) const { return numberAt(index, vertexSize); }
    int cellAt(const Size& index) const { return numberAt(index, cellSize); }
    static int numberAt(const Size& index, const Size& size) {
        return index[0] - 1 + (index[1] - 1 + (index[2] - 1) * size[1]) * size[0];
    }

    // Whatever units the file gives this zone or single arrays in it: all lengths and rotations here are told in those
    // of the case.
    void useUnitsOfCase(const CgnsFile&, const CgnsUnits& all, const CgnsUnits& ofValues);
    // From the numbers of an array to values in the units of the case.
    FileUnits::Conversion toUnitsOfCase(const CgnsFile&, const CgnsNode& parent, const CgnsNode& array,
                                        const UnitDimensions&) const;
    FileUnits::Conversion toUnitsOfCase(const CgnsFile&, const Solution&, const CgnsNode& field,
                                        const UnitDimensions&) const;
    // x y z of each vertex of the mesh, as float or double. Angles are in this unit where the file doesn't tell.
    template <class T>
    std::vector<T> readVertices(const CgnsFile&, size_t step, const std::string& angleUnit = "radian") const;
    const CgnsNode* findGasModel() const; // null for none
    bool hasField(const std::string& name) const;
    bool hasOpening() const; // an inlet, an outlet or a far field
    // The solution that has a field at a step; null when none has.
    const Solution* findSolution(const std::string& field, bool atCells, size_t step) const;
    const Solution* findMarksOfHoles(size_t step) const; // null for a zone without
    // Without the rind, as the file has them.
    FieldValues readField(const CgnsFile&, const Solution&, const CgnsNode& field) const;

  private:
    void correctRate(const CgnsFile&); // of the rotation
    double findGreatestDifference(const CgnsFile&, const std::string& field, const std::string& other) const;
    void readSize(const CgnsFile&);
    void readSections(const CgnsFile&, CgnsOmissions&);
    void separateNumbers();
    void takeFacesAsEdges();
    void countCells();
    void readConditions(const CgnsFile&, CgnsOmissions&);
    void readJoints(const CgnsFile&, CgnsOmissions&);
    bool readPoints(const CgnsFile&, const CgnsNode&, Patch&) const;
    bool hasSharedNumbers() const { // in the file: several sections count their elements alike
        return std::ranges::any_of(sections, [](const CgnsSection& section) { return section.shift != 0; });
    }
    bool reachesBeyond(const CgnsFile&, const Patch&) const;
    void addSectionPatches(const CgnsFile&);
    bool isCoveredByVertices(const CgnsFile&, const CgnsSection&) const;
    bool isForAllElements(const CgnsNode& field) const { // those of faces, too
        return !sections.empty() && field.count() == sections.back().last;
    }
    bool isAtOtherPlace(const CgnsFile&, const Solution&, const CgnsNode& field) const;
    void readSolutions(const CgnsFile&, CgnsOmissions&);
    void readRotation(const CgnsFile&, CgnsOmissions&);
    void noteOmissions(CgnsOmissions&) const;
    FieldValues pickCells(const FieldValues& ofAllElements) const;
    template <class Vector>
    Vector readCore(const CgnsFile&, const CgnsNode& parent, const CgnsNode& array, bool atCells) const;
    FileUnits::Conversion toUnitsOfCase(const CgnsFile&, const CgnsNode& parent, const CgnsNode& array,
                                        const CgnsUnits& around, const UnitDimensions&) const;

    CgnsUnits ownUnits_, unitsOfCase_, unitsOfValues_;
};

} // namespace yol
