#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

// The actions of the command language itself. The engine application registers them.
namespace yol {

// > delete /PLANE:Plane 1, Contour 1: the user's objects; others stay, with a warning.
class DeleteExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};

// > update
class UpdateExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > forceupdate [objects or types]: computes them anew, without arguments everything.
class ForceUpdateExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > um mode=Suspended, update=false, object=/PLANE:Plane 1, object=…: holds objects back, as they are at this command.
// > um mode=Automatic: lets all go on, or only those that it names.
class UpdateModeExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > order /PLANE:Plane 1, /PLANE:Plane 2, /CONTOUR:Contour 1: in lists of objects these stand directly before the last.
// Undo brings deleted objects back to their places with it.
class OrderExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};

// > undo, > redo: the step before; within a text the command before.
class UndoExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};
class RedoExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};
// > clearundo
class ClearUndoStacksExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};

// Registers all of the above under their words, with >copy and >session. Reading and writing of states and sessions is
// the engine's to register: it derives from ReadStateExecutor, WriteStateExecutor and ReadSessionExecutor.
void registerCoreExecutors();

} // namespace yol
