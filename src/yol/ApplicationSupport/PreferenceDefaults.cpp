/*
 * Supplies the value that holds for a preference while the user has chosen none, or when the
 * factory value is asked for. Preferences looks keys up here and converts the text itself: "400"
 * read as a number gives 400, and "2e-05 [Pa]" gives 2e-05 because the unit is split off. Since
 * the preferences file receives only what was set, a value changed here reaches users who never
 * set that key.
 */
#include "yol/ApplicationSupport/PreferenceDefaults.h"

namespace yol {

// Returns the same map at each call. Preferences relies on this when it compares an iterator from
// one call with the end of another. The caller gets a reference to constant data that lives until
// the program ends, so nothing needs to be copied or freed.
const std::map<std::string, std::string>& preferenceDefaults() {
    // Built at the first call, so that it is ready even for code that runs while other static
    // objects are still being made. Keys must match to the letter, including case and spaces. Of
    // two entries with the same key std::map keeps the first and drops the second without a word.
    // A key must not contain '=', because the preferences file separates key and value by it. The
    // groups only help the reader, as the map sorts by key.
    static const std::map<std::string, std::string> defaults{
        // Results files
        {"Convert to TROV5 Variable Names", "On"},
        {"Default Solution Units", ""},
        {"Define CGNS Vectors", "On"},
        {"Disable Region Load", ""},
        {"Dont Prompt Solution Units", ""},
        {"Enable DRELIN Interior Face Zone Load", ""},
        {"Load Vars From Nearest Timestep", "On"},
        {"Multi Configuration File Load Option", "Last Case"},
        {"Precalculate Global Ranges", ""},
        {"Show Constructed Drelin File History on Load", ""},

        // Calculation
        {"Custom Units Setting", ""},
        {"Domain Rotation Behaviour", "Automatic"},
        {"Enable FSI Octree Surface Mapping", "Off"},
        {"FSI Octree Surface Mapping Layer Tolerance", "0.5"},
        {"FSI Read 3D Data First", "Off"},
        {"Interpolation Tolerance", "0.01"},
        {"Mass Flow Expression Method Used for Physical Surfaces", "Approximated"},
        {"Preferred Units System", ""},
        {"Reference Acoustic Pressure", "2e-05 [Pa]"},
        {"Reference Length", "1 [m]"},
        {"Reference Velocity", "1 [m s^-1]"},
        {"Temporary Directory", ""},

        // Turbomachines
        {"Blade Region Names", ""},
        {"Disable Automatic Component Ordering", ""},
        {"Disable Autosplit Multicomponent Domains", ""},
        {"Dont Prompt Auto Turbo Init", ""},
        {"Enable TBR Case Comparison", ""},
        {"Hub Region Names", ""},
        {"Inlet Region Names", ""},
        {"Outlet Region Names", ""},
        {"Periodic 1 Region Names", ""},
        {"Periodic 2 Region Names", ""},
        {"Reduce Component Spacing in Blade to Blade View", ""},
        {"Shroud Region Names", ""},

        // Viewer
        {"Colour Maps", ""},
        {"Default Colour Map", "Rainbow"},
        {"Double Buffering", "On"},
        {"Global Edge Colour", "0, 0, 0"},
        {"Global Text Colour", "0, 0, 0"},
        {"Object Highlighting", "On"},
        {"Pregenerate Region Highlight", ""},
        {"VORYN Logo Type", "Black"},
        {"Viewer Axis Visibility", "On"},
        {"Viewer Background Colour", "0.42, 0.55, 0.871"},
        {"Viewer Background Colour 2", "1, 1, 1"},
        {"Viewer Background Colour Type", "Top-Bottom Gradient"},
        {"Viewer Background Image", "Mountains"},
        {"Viewer Background Image File", ""},
        {"Viewer Background Image Mapping", "Flat"},
        {"Viewer Background Image Type", "Predefined"},
        {"Viewer Background Type", "Colour"},
        {"Viewer Eye Point", "Normal"},
        {"Viewer Eye Separation", "50"}, // thousandths of the viewer's unit
        {"Viewer Highlight Type", "Surface Mesh"},
        {"Viewer Highlighting", "On"},
        {"Viewer Ruler Visibility", "On"},
        {"Viewer Unlimited Zoom", ""},

        // Mouse
        {"Middle Button Function", "Zoom"},
        {"Right Button Function", "Translate"},
        {"Shift Left Button Function", "Zoom Box"},
        {"Shift Middle Button Function", "Zoom In"},
        {"Shift Right Button Function", "Zoom Out"},
        {"Ctrl Middle Button Function", "Move Light"},
        {"Ctrl Right Button Function", "Set Pivot Point"},

        // Notices
        {"Dont Prompt Auto Template", ""},
        {"Show Domain Selector", "On"},
        {"Show Drelin Old File Variable Warning", "On"},
        {"Show Duplicate Results Load Warning", "On"},
        {"Show Immersed Solid Domain List Warning", "On"},
        {"Show Multi Config File Load Warning", "On"},
        {"Show Non Drelin File Warning", "On"},
        {"Show QZ External Files Warning", "On"},
        {"Show TBR Case Comparison Warning", "On"},
        {"Show Transient Blade Row Processing Warning", "On"},
        {"Show Warning for Multiple Reference Frame Velocities", "On"},

        // Window
        {"AnimationEditor More Options Enabled", ""},
        {"Command Timeout", "400"}, // milliseconds
        {"Enable Beta Features", ""},
        {"FontFamily", ""},
        {"FontItalic", ""},
        {"FontSize", "9"},
        {"FontWeight", "50"}, // 50 normal, 75 bold
        {"GeneralToolBar Visibility", "On"},
        {"ObjectToolBar Visibility", "On"},
        {"PanelsWidth", "400"},
        {"Save Panels on Exit", "On"},
        {"Save State Frequency", "15"}, // minutes
        {"SessionToolBar Visibility", "On"},
        {"Style", "Fusion"},
        {"ToolsToolBar Visibility", "On"},
        {"User Report Templates", ""},
        {"ViewerWidth", "880"},
        {"WindowHeight", "900"},
        {"WindowWidth", "1280"},
    };
    // A key that is missing from the map and one with an empty value look alike to callers of
    // getPrefValue: both give "". "Temporary Directory" is never looked up here by Preferences,
    // which takes the folder of the process instead of an empty value.
    return defaults;
}

} // namespace yol
