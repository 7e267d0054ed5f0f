#pragma once

// Gives the routine NAME its second name, under which programs compiled by GNU Fortran call it: FORTRAN_FORM(BINSET,
// binset_) after the definition. Both compilers' programs pass hidden text lengths after the last argument.
#define FORTRAN_FORM(NAME, gnuName) extern "C" decltype(NAME) gnuName __attribute__((alias(#NAME)));
