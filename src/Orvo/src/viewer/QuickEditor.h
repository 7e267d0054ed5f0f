#pragma once

#include "yol/GuiProxy/ParamMap.h"
#include "yol/GuiWidgets/Ranges.h"

#include <QWidget>

class QComboBox;
class QLabel;
class QLineEdit;
class QSlider;
class QToolButton;

// A slider for the one number that moves a plane, isosurface, vortex core or turbo surface through the domain.
class QuickEditor : public QWidget {
    Q_OBJECT
  public:
    explicit QuickEditor(QWidget* parent);

    void setObjectToEdit(const QString& path); // empty: the first that there is
    void updateZAQ();

    // The number of an object, in the units of its range.
    struct Setting {
        QString label;
        Range range;
        double value = 0;
        std::function<ParamMap(double value)> parameters;
        double exponent = 1; // of the slider's position
    };

  private:
    QToolButton* makeStepButton(Qt::ArrowType arrow, const QString& tip, int step);
    void refreshObjectList();
    void showSliderValue();
    void send();

    QString path_, sentText_;
    std::optional<Setting> setting_;
    QComboBox* objects_;
    QLabel *label_, *units_;
    QLineEdit* field_;
    QSlider* slider_;
    QWidget* sliderRow_;
};
