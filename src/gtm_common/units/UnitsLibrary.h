#pragma once

// The units routines that the converter exports by their plain names. Statuses are those of unitcore::status;
// dimensions are ten exponents in the order of unitcore::baseUnitOfDimension.
extern "C" {

// The first of these two that succeeds gives the process its table. Without a path u_init reads "units.trov" in
// TROV5_UNITS_DIR, TROV_DATA_DIR or the current directory. Status -2: it can't be read; -1: it holds no table.
void u_init(const char* path, int* status);
void u_inline_init(int* status);

// destination value = source value * factor + offset
void convert(const char* source, const char* destination, double* factor, double* offset, int* status);

void dim_from_unit_f(const char* units, float* dimensions, int* status);
void dim_from_unit(const char* units, int* dimensions, int* status);

// The text must have room for all ten names with their exponents.
void dim_to_unit_f(const float* dimensions, char* text, const char* const* names);
void dim_to_unit(const int* dimensions, char* text, const char* const* names);

// How far exponents may differ: TROV5_UNITS_TOL, or 0.001.
float get_dim_tol();

// The text is good until the next call.
const char* translate_error_code(const char* routine, int status);
}
