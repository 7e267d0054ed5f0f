#pragma once

class QObject;

// After cases are closed: when the engine has come to rest and the scene and the editors have gone, their memory goes
// back to the system. The allocator would keep it. Nothing happens once the owner is deleted.
void giveBackFreedMemory(QObject* owner);
