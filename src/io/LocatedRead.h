#pragma once

#include "io/IifHandle.h"
#include "io/IoData.h"

#include <memory>

// Reading by name, for programs that open a file with ii_open_file and only read:
//
//     int32_t* zones = nullptr; // the array is made by malloc and yours to free
//     int32_t count = 0;
//     ii_read_single_intr(file, "G/NZN", "EVERY", 0, &zones, count);
namespace solverfile {

// One data set found.
using IiLocation = DatasetLocation;
using IiLocationList = std::vector<IiLocation>;

// Names may be patterns and WHEN negative for every time level, the latest first. IO_NOT_FOUND when nothing matches.
int ii_locate_dataset(IifHandle& file, IiLocationList& found, std::string_view what, std::string_view where,
                      int32_t when);
// IO_NOT_UNIQUE when several data sets match.
int ii_locate_single_dataset(IifHandle& file, IiLocation& found, std::string_view what, std::string_view where,
                             int32_t when);

int ii_read_located_header(IifHandle& file, const IiLocation& location, IO_header& header, Format* format = nullptr);
// Into the caller's arrays; IO_MEMORY_ERR sets the counts to what is needed. An empty type takes the stored one.
int ii_read_located_dataset_static(IifHandle& file, const IiLocation& location, IO_header* header, IO_data& data,
                                   std::string_view wantedType = {});
// Makes the arrays as long as needed; they come from malloc (iodata_free_arrays).
int ii_read_located_dataset_alloc(IifHandle& file, const IiLocation& location, IO_header* header, IO_data& data,
                                  std::string_view wantedType = {});

// Values of one type. With a null `array` only their number is told; with a pointer to null an array from malloc is
// made; else the caller's array is filled, whose length `count` says. Floats of either precision are converted.
int ii_read_located_char(IifHandle& file, const IiLocation& location, char** array, int32_t& count);
int ii_read_located_dble(IifHandle& file, const IiLocation& location, double** array, int32_t& count);
int ii_read_located_intr(IifHandle& file, const IiLocation& location, int32_t** array, int32_t& count);
int ii_read_located_logl(IifHandle& file, const IiLocation& location, char** array, int32_t& count);
int ii_read_located_real(IifHandle& file, const IiLocation& location, float** array, int32_t& count);
int ii_read_located_stri(IifHandle& file, const IiLocation& location, TextSlot** array, int32_t& count);
int ii_read_located_strarray(IifHandle& file, const IiLocation& location, std::vector<std::string>& texts);

// The same for the one data set of a name.
int ii_read_single_dataset(IifHandle& file, std::string_view what, std::string_view where, int32_t when,
                           IO_header* header, IO_data& data, std::string_view wantedType = {});
int ii_read_single_dataset_static(IifHandle& file, std::string_view what, std::string_view where, int32_t when,
                                  IO_header* header, IO_data& data, std::string_view wantedType = {});
int ii_read_single_char(IifHandle& file, std::string_view what, std::string_view where, int32_t when, char** array,
                        int32_t& count);
int ii_read_single_dble(IifHandle& file, std::string_view what, std::string_view where, int32_t when, double** array,
                        int32_t& count);
int ii_read_single_intr(IifHandle& file, std::string_view what, std::string_view where, int32_t when, int32_t** array,
                        int32_t& count);
int ii_read_single_logl(IifHandle& file, std::string_view what, std::string_view where, int32_t when, char** array,
                        int32_t& count);
int ii_read_single_real(IifHandle& file, std::string_view what, std::string_view where, int32_t when, float** array,
                        int32_t& count);
int ii_read_single_stri(IifHandle& file, std::string_view what, std::string_view where, int32_t when, TextSlot** array,
                        int32_t& count);
int ii_read_single_strarray(IifHandle& file, std::string_view what, std::string_view where, int32_t when,
                            std::vector<std::string>& texts);

// The format of writes through this file: TROV_FORMAT when set, else what was set here, else "u5".
Format ii_get_format(IifHandle& file);
void ii_set_format(IifHandle& file, std::string_view format);

} // namespace solverfile
