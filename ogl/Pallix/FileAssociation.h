#pragma once

// Makes the desktop of this user open viewer state files (.wqs) with this program, or forget it again. False when the
// user's settings can't be written.
bool registerFileType();
bool unregisterFileType();
