// The preferences of the window and the mouse; the areas add their own pages.

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Areas.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesDialogBase.h"
#include "yol/GuiViewer/MouseMapping.h"

// Provides the editOptions command. The dialog lives on the stack of the handler, so each call
// builds its pages afresh, and runModal() has to return before it goes.
void plugInOptions(AppWindow& window) {
    window.provide("editOptions", [&window](const QString& page) {
        PreferencesDialogBase dialog(&window);
        dialog.addPage("Mouse Mapping");
        // The full key goes in as the preference, and the label is a shortened copy: "X Function"
        // is shown as "X".
        for (const QString& key : getMouseMappingKeys())
            dialog.addChoice(key, QString(key).remove(" Function"), getMouseFunctions());
        dialog.addPage("Window");
        dialog.addNumber("Save State Frequency", "Automatic Save (minutes, 0 for none)", 0, 1440, 1);
        dialog.addSwitch("Save Panels on Exit", "Remember the layout of the window");
        // Emitted before the current page is set, so that a page added by a listener can be the
        // one asked for.
        Q_EMIT window.optionsAboutToShow(dialog);
        dialog.setCurrentPanel(page);
        QObject::connect(&dialog, &PreferencesDialogBase::optionsChanged, &window, &MainWindowIF::preferencesChanged);
        yol::gui::runModal(dialog);
    });
}
