/*
 * Saves a picture of a chart to a file. saveChartPicture runs a modal dialog around
 * ChartPrintEditor, whose form takes the file, format and size. isReadyToApply checks these
 * entries, and applyState sends them to the engine as a print action. The entries applied last are
 * kept for the next dialog.
 */
#include "Orvo/src/charts/ChartPicture.h"

#include "Orvo/src/widgets/FileFormatRows.h"
#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiApplication/FileSelectionDialogBase.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"

namespace {

class ChartPrintEditor : public ParamPanel, public WindowContent {
  public:
    ChartPrintEditor(const QString& chartName, QSize shown) : chartName_(chartName), shown_(shown) {
        setHelpId("Chart Hardcopy Editor:Options");
        form_.addPanel(this);
        const Rows rows(form_, *this, {});
        const Row file = rows.add<FileParamWgt>("Filename", "File", "Print Chart");
        const Row format = rows.add<ComboParamWgt>("Format").choices(
            {{"png", "PNG"}, {"bmp", "Windows Bitmap"}, {"xpm", "XPM"}, {"pbm", "PBM"}});
        tieFileToFormat(file, format);
        rows.add<IntParamWgt>("X Size", "Width").range(10, 10000);
        rows.add<IntParamWgt>("Y Size", "Height").range(10, 10000);
        // The rows must exist by now to receive the remembered entries.
        form_.setState({{"", remembered}});
    }

    // Refuses at the first problem: a faulty field, then a missing name, then a file that may not
    // be written. The name is tested through file(), as applyState sends it.
    bool isReadyToApply() override {
        if (const ParamWgt* faulty = findProblem()) {
            MessageHandler::displayMessage(faulty->getProblem(), QMessageBox::Warning);
            return false;
        }
        if (file().isEmpty()) {
            MessageHandler::displayMessage(QUserMsg("No file name is specified..."), QMessageBox::Critical,
                                           QUserMsg("Error"));
            return false;
        }
        return mayWriteFile(file());
    }

    void applyState() override {
        // Stored on apply, so the entries of a cancelled dialog are not kept.
        getState(remembered);
        const double area = values_["X Size"].toDouble() * values_["Y Size"].toDouble();
        // A ratio of lengths, taken as the root of the ratio of areas: a chart shown at 800 by 400
        // and saved at 1600 by 800 has four times the area, hence a factor of 2. An empty shown
        // size would mean a division by zero and gets 1.
        const double factor = shown_.isEmpty() ? 1 : std::sqrt(area / shown_.width() / shown_.height());
        engine().sendZAQWithoutUpdate(yol::QStringActionBuilder("chart")
                                          .addParam("print")
                                          .addParam("Chart Name", chartName_)
                                          .addParam("filename", file())
                                          .addParam("x size", values_["X Size"])
                                          .addParam("y size", values_["Y Size"])
                                          .addParam("format", values_["Format"])
                                          .addParam("factor", QString::number(factor))
                                          .getZAQ(),
                                      false);
    }

  private:
    QString file() const { return withExtension(values_["Filename"], *findChild<ComboParamWgt*>("Format")); }

    // Shared by all these dialogs until the program ends; the values here serve the first one.
    static inline ParamMap remembered = {
        {"Filename", "./Chart.png"}, {"Format", "png"}, {"X Size", "800"}, {"Y Size", "800"}};

    Form form_;
    // Built from form_, so it must stay declared after it.
    Values values_{form_, {}};
    QString chartName_;
    QSize shown_;
};

} // namespace

void saveChartPicture(QWidget* parent, const QString& chartPath, QSize shown) {
    const QString name = QStringUtils::getNameFromPath(chartPath);
    DialogWindow dialog(parent, translated("Save Picture") + " - " + name);
    dialog.setWidget(new ChartPrintEditor(name, shown));
    dialog.setCharWidth(60);
    yol::gui::runModal(dialog);
}
