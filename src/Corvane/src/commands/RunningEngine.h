#pragma once

#include <functional>
#include <string>

namespace yol {

class UserInterface;

// What areas ask of the engine that they run in. Without one, as in tests, nobody interrupts and jobs run at once.
namespace RunningEngine {

void connect(UserInterface* interface, bool hasGui = false, bool isEmbedded = false); // null: the engine has ended

bool hasGui();
bool isEmbedded();                                       // part of a hosting platform
bool isRemoteServerMode();                               // does the user sit at another machine?
bool interruptReceived(const std::string& name);         // has the user asked to stop "AnimationStop" ...?
void reportAnimation(const std::string& statusAndFrame); // "Forward,12", for the GUI
void post(std::function<void()> job);                    // from any thread, to the command thread
void sleep(int milliseconds); // runs posted jobs meanwhile; yol::Interrupt when the user stops it
bool isSleeping();            // for jobs: do they run in the middle of a command?
void requestQuit();           // after the running command

} // namespace RunningEngine

} // namespace yol
