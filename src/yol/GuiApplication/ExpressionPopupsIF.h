#pragma once

#include <QString>
#include <vector>

class QMenu;
class QPushButton;

namespace yol {

// A field into which the menus of variables, functions and locations insert.
class IExpressionPopupEditor {
  public:
    virtual ~IExpressionPopupEditor() = default;
    // The cursor ends `cursorOffset` (0 or less) characters from the end of the inserted text.
    virtual void insertText(const QString& text, int cursorOffset) = 0;
    virtual void takeFocus() = 0;
};

// The menus from which expressions are put together. A field shows them like this:
//
//     popups->registerEditor(this);
//     for (const auto type : popups->getTopLevelMenuTypes())
//         popups->addPopupToMenu(type, menu);
//     menu->exec(position);
//     popups->unregisterLastEditor();
class ExpressionPopupsIF {
  public:
    enum EPMenuType {
        variables = 0,
        expressions = 1,
        constants = 2,
        locations = 3,
        primitive2d = 4,
        primitive3d = 5,
        composite = 6,
        compositePeriodic = 7,
        compositeInterBlock = 8,
        subdomain = 9,
        functions = 17,
        expressionFunctions = 18,
        locatorFunctions = 21,
        annotations = 22,
        resultsExpressions = 23
    };

    virtual ~ExpressionPopupsIF() = default;

    // The field registered last gets what is chosen; after it the one before it again.
    virtual void registerEditor(IExpressionPopupEditor*) = 0;
    virtual void unregisterLastEditor() = 0;

    virtual std::vector<EPMenuType> getTopLevelMenuTypes() const = 0;
    virtual void assocPopupToButton(EPMenuType, QPushButton*) = 0;
    virtual void addPopupToMenu(EPMenuType, QMenu*) = 0;
};

} // namespace yol
