#pragma once

#include <memory>
#include <QApplication>
#include <string>

// Begins a program with windows. Without a display it ends here, with a line that says so: Qt would abort.
std::unique_ptr<QApplication> connectToDisplay(const std::string& program, int& argc, char** argv);
