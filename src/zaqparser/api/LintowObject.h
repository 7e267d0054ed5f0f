#pragma once

#include "zaqparser/api/PerlSupport.h"

// What stands behind a Lintow object.
struct LiteApiRecord {
    zaqapilt::zaqHandle* handle;
    bool ownsHandle; // Verdel makes further objects for a handle
    AV* changeHandlers;
    SV* actionHandler; // null: none
};

inline SV* newLintowObject(pTHX_ LiteApiRecord* record) {
    return sv_setref_pv(newSV(0), "Lintow", record);
}

// The record stays alive until the script's statement ends, even when a handler drops the last reference.
inline LiteApiRecord* lintowRecord(pTHX_ SV* object, const char* argument) {
    if (!SvROK(object) || !sv_derived_from(object, "Lintow") || !SvIOK(SvRV(object)) || !SvIV(SvRV(object)))
        Perl_croak(aTHX_ "%s is not of type Lintow", argument);
    SV* inner = SvRV(object);
    sv_2mortal(SvREFCNT_inc_simple_NN(inner));
    return INT2PTR(LiteApiRecord*, SvIV(inner));
}
