#pragma once

namespace yol {

class GeometricZAQObject;
class UserMsg;

// An object with nothing in the picture, or without values, whose user is told why.

// Whoever builds an object gives the reason. Without one it is told only that the object is empty; an empty reason
// keeps quiet.
void setReasonIfEmpty(const GeometricZAQObject& object, const UserMsg& reason);
// Around each calculation, so that no type of object leaves the user without a word.
void forgetReasonIfEmpty(const GeometricZAQObject& object);
void tellIfEmpty(const GeometricZAQObject& object);

} // namespace yol
