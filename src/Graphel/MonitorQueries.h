#pragma once

#include <string>
#include <string_view>

// Answers "Boundary Flow,filename=run.mon,timestep=20", "Specific Variable,filename=run.mon,name=TIME" and their kin.
// Lines and values have "," between them, the fields of a line "$"; a backslash protects these within a field.
// "NOTHING" stands for an empty answer.
std::string answerMonitorQuery(std::string_view query);
