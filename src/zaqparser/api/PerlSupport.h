#pragma once

#include "zaqparser/ZaqHandle.h"

#include <stdexcept>

#define PERL_NO_GET_CONTEXT
#include <EXTERN.h>
#include <perl.h>
#include <XSUB.h>

// What the Perl packages of this folder share. Perl leaves a function with a jump that runs no destructors, so Perl
// errors cross the library as C++ exceptions and C++ exceptions become Perl errors only at the border: in run().

using Text = std::string_view; // of an argument; holds while the argument does
using Scalar = SV*;            // what a reference that was passed refers to

struct PerlError {
    SV* error; // owned
};

inline SV* newText(pTHX_ std::string_view text) {
    return newSVpvn(text.empty() ? "" : text.data(), text.size()); // no address would make undef
}

// What goes wrong in a call of the script's code, with $@ left as the script has it.
template <class Call>
void callScript(pTHX_ Call call) {
    SV* error = nullptr;
    ENTER;
    SAVETMPS;
    save_scalar(PL_errgv);
    call(); // with G_EVAL
    if (SvTRUE(ERRSV))
        error = newSVsv(ERRSV);
    FREETMPS;
    LEAVE;
    if (error)
        throw PerlError{error};
}

// Runs an operation of the library: undef for success, or its error text.
template <class Operation>
SV* run(pTHX_ Operation operation) {
    SV* thrown = nullptr;
    try {
        const zaqapilt::Error error = operation();
        return error ? newText(aTHX_ error.value()) : newSV(0);
    } catch (const PerlError& died) {
        thrown = died.error;
    } catch (const std::exception& failure) {
        thrown = Perl_mess(aTHX_ "%s", failure.what()); // with the place in the script
        SvREFCNT_inc_simple_void(thrown);
    }
    croak_sv(sv_2mortal(thrown));
    return nullptr;
}
