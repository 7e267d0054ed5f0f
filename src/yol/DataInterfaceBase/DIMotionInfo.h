#pragma once

#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/Utilities/FieldValues.h"

#include <vector>

namespace trovdi {

// Where a results file places a domain or surface: point p goes to R(p - centre) + centre + translation.
struct DITransformInfo {
    enum class TransformPref { automatic = 0, alwaysRotate = 1, neverRotate = 2 };
    static constexpr int translationGiven = 1;
    static constexpr int rotationGiven = 2;

    int flags = 0; // translationGiven, rotationGiven; 0: stays where it is
    int kind = 0;  // 0 axis and angle, 1 quaternion
    TransformPref preference = TransformPref::automatic;
    float centre[3] = {undefined, undefined, undefined};
    float translation[3] = {};
    std::vector<float> quaternion = std::vector<float>(4);
    float angle = 0; // radians
    float axisFrom[3] = {}, axisTo[3] = {};
};

// The preference "Domain Rotation Behaviour". Read it at each call: users change it while cases are open.
DITransformInfo::TransformPref getTransformPreference();

// The motion of a domain's frame of reference.
struct DIFrameMotion {
    float origin[3] = {};
    float axis[3] = {};
    float translationVelocity[3] = {};
    float angularVelocity = 0;
};

struct DIRotationAxis {
    bool hasAxis = false;
    bool hasZeroTheta = false;
    float from[3] = {}, to[3] = {};
    float zeroTheta[3] = {};
    float angularVelocity = 0;
};

// Integrated flow through boundary faces, positive into the domain.
struct DIFlowData {
    yol::FieldValues values;
    int valuesPerFace = 0; // one for each face vertex; three times as many for vectors
    bool isVector = false;
    bool isOfMixture = false; // of which the phase asked for has its share by volume
};

} // namespace trovdi
