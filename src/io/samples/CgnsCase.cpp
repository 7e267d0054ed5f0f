/*
 * Writes the fixed CGNS duct, whatever number of cells is asked for, and turns an error reported
 * by the CGNS library into an exception.
 */
#include "io/samples/Cases.h"
#include "io/samples/CgnsDuct.h"
#include "yol/Exception/Exceptions.h"

namespace resultswriter {

std::string writeCgnsCase(const std::string& fileName, int64_t) {
    static std::string failure; // for a C function without context
    failure.clear();
    cg_error_handler([](int isError, char* text) {
        if (isError == 1)
            failure = text;
    });
    yol::writeCgnsDuct(fileName);
    cg_error_handler(nullptr);
    // The duct object is gone by now, so an error on closing the file counts too.
    if (!failure.empty())
        throw yol::file::error(fileName + " could not be written: " + failure);
    return "CGNS duct: x from 0 to 4 m, 5 m^3 in 11 cells; times 0, 0.5 and 1 s.\n"
           "Pressure = 100 + 10 x + t [Pa], Velocity = (x, y, z) [m s^-1].\n"
           "areaAve(Pressure)@Inlet = 100 + t [Pa], areaAve(Pressure)@Outlet = 140 + t [Pa]\n";
}

} // namespace resultswriter
