#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The records in which a graphic object's data travel from the engine to the viewer and lie in state files. The plain
// arrays (vertices, faces, colours ...) are vectors of their own. Points are packed floats, three per point where
// nothing else is said.

// Texts of one object; they share font and colour.
struct TextsRecord {
    int32_t family = 1;    // 0 serif, else sans serif
    float colourValue = 0; // looked up in the object's colour map
    int32_t kind = 0;      // 0 placed in the viewport (fractions from the lower left), 1 at points of the model
    std::vector<float> positions;
    std::vector<int32_t> justifications; // 0 left, 1 centred, 2 right
    std::vector<float> wrapWidths;       // 0: no wrapping
    std::vector<float> sizes;            // fractions of the viewport's smaller side
    std::vector<float> angles;           // degrees
    std::vector<std::string> strings;
};

// Where a screen-space drawing sits: a position in viewport fractions, which the anchor overrides:
// 4 * (0 as positioned, 1 left, 2 right, 3 centred) + (0 as positioned, 1 bottom, 2 top, 3 middle).
struct LabelRecord {
    float position[2] = {0, 0};
    float size = 1; // of the longer side, as a fraction of the viewport's smaller one
    int32_t anchor = 0;
    int32_t frame = 0;
    std::vector<float> vertices; // two per vertex, in the drawing's own units
    std::vector<float> vertexValues;
    std::vector<int32_t> segments; // vertex pairs
    std::vector<float> segmentValues;
    int32_t numFaces = 0;
    std::vector<int32_t> faces;    // per polygon its vertex count, then its vertices
    std::vector<float> faceValues; // one per polygon, or none
    int32_t family = 1;
    float colourValue = 0;
    std::vector<float> textPositions; // two per text
    std::vector<int32_t> justifications;
    std::vector<float> textSizes;
    std::vector<float> textAngles;
    std::vector<std::string> strings;
};

struct LegendRecord {
    float position[2] = {0, 0};
    float size = 1;
    int32_t anchor = 0;
    int32_t frame = 0;
    int32_t stepped = 0; // one band per colour instead of a smooth bar
    int32_t vertical = 1;
    int32_t family = 1;
    float colourValue = 0;
    std::vector<float> ticks;         // per text its place along the bar, 0 to 1
    std::vector<std::string> strings; // title, second line, end label, then the tick labels
};

// A picture placed on the screen, still encoded (PNG, JPEG, BMP or PPM).
struct ImageRecord {
    float position[2] = {0, 0};
    float zoom = 0; // 0: fits the picture to the output
    int32_t exactZoom = 0;
    int32_t convertColours = 0; // the picture follows grey and black-and-white output
    int32_t anchor = 0;
    int32_t keyColour[3] = {-1, -1, -1}; // this colour becomes transparent
    float transparency = 0;
    std::vector<uint8_t> encoded;
};

struct TextureRecord {
    float direction[3] = {0, 0, -1}; // of projection, unit length
    float offset[2] = {0, 0};
    float scale = 1;
    float angle = 0;    // degrees
    int32_t mode = 2;   // 1 reflection, 2 projected, 3 panorama around the scene, 4 backdrop
    int32_t repeat = 0; // tiles the picture
    int32_t blend = 1;  // 0 off, 1 over the object's colours, 2 multiplied with them
    std::vector<uint8_t> encoded;
};

// Stacks of slices for volume rendering: every set is one slice, consecutive sets of one direction are a stack.
struct FaceSetsRecord {
    std::vector<int32_t> faces; // of all sets: per polygon its vertex count, then its vertices
    std::vector<float> directions;
    std::vector<int32_t> faceCounts; // per set
};

// A profile swept along paths: tubes and ribbons.
struct ExtrusionRecord {
    std::vector<float> profile;      // two per point
    std::vector<int32_t> pathPoints; // points of each path
    std::vector<float> values;       // per path point, as all below
    std::vector<float> scales;
    std::vector<float> ups;
    std::vector<float> positions;
};

struct SymbolRecord {
    int32_t type = -1;
    float size = 1;
    float offset = 0; // 0 tail at the anchor point, 1 head there
    float headLength = 0.33333334f;
    float headWidth = 0.1f;
    int32_t resolution = 12;
};

struct SymbolInstancesRecord {
    SymbolRecord symbol; // its size isn't used
    std::vector<float> values;
    std::vector<float> lineValues;
    std::vector<float> scales; // 0 hides an instance
    std::vector<float> positions;
    std::vector<float> frames; // six per instance: direction, then up vector
};

// How a view looks at the scene, as the engine asks for it.
struct CameraRecord {
    float scale = 1;
    float defscale = 1; // the scale of the fitted view
    float pivot[3] = {0, 0, 0};
    float pan[2] = {0, 0};
    float quaternion[4] = {0, 0, 0, 1};
};
