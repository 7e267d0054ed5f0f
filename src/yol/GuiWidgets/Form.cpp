/*
 * Ties the rows of several panels together: a change reported by a panel runs all rules, then
 * refreshes the panels. Rules reach the rows by name through Values. While isBusy_ is set, changes
 * made by rules or by setState start no nested update; they are just noted in hasChanged_, which
 * makes update run the rules again.
 */
#include "yol/GuiWidgets/Form.h"

#include "yol/GuiUtilities/QStringUtils.h"

#include <QScopedValueRollback>

ParamWgt* Values::widget(const QString& name) const {
    ParamWgt* own = form_->find(name, path_);
    // A name missing under the object's path is sought again with an empty path. If the path is
    // empty already, that would repeat the same search.
    return own || path_.isEmpty() ? own : form_->find(name);
}

QString Values::operator[](const QString& name) const {
    const ParamWgt* row = widget(name);
    return row ? row->getValue() : QString();
}

bool Values::isOn(const QString& name) const {
    return QStringUtils::isTrue((*this)[name]);
}

void Values::set(const QString& name, const QString& value) const {
    if (ParamWgt* row = widget(name))
        row->setValue(value);
}

bool Values::isEdit() const {
    return form_->isEdit();
}

int Values::freshStart() const {
    return form_->getFreshStart();
}

QString Values::objectPath() const {
    return form_->getObjectPath();
}

void Form::addPanel(ParamWgtContainer* panel) {
    panels_.push_back(panel);
    connect(panel, &ParamWgt::changed, this, &Form::handleChange);
}

void Form::handleChange(ParamWgt* widget, bool byUser) {
    // Noted before the return below, since this is how a running update learns that a rule has set
    // something.
    hasChanged_ = true;
    // Until the first update, values set by code while the form is being built run no rules.
    if (isBusy_ || (!isFilled_ && !byUser))
        return;
    const QScopedValueRollback edit(isEdit_, byUser);
    update();
    if (byUser)
        Q_EMIT edited(widget);
}

void Form::update() {
    if (isBusy_)
        return;
    const QScopedValueRollback busy(isBusy_, true);
    isFilled_ = true;
    constexpr int maxRounds = 4; // a rule may set a value that an earlier one reads
    // If the first rule reads what the second one sets, round two brings the first up to date. The
    // limit also ends rules that keep changing each other's values.
    for (int round = 0; round < maxRounds && (round == 0 || hasChanged_); ++round) {
        hasChanged_ = false;
        for (const auto& rule : rules_)
            rule();
    }
    for (ParamWgtContainer* panel : panels_)
        panel->refresh();
}

ParamWgt* Form::find(const QString& name, const QString& path) const {
    for (ParamWgtContainer* panel : panels_)
        if (ParamWgt* found = panel->findParamWgt(name, path))
            return found;
    return nullptr;
}

std::vector<ParamWgt*> Form::findProblems() const {
    std::vector<ParamWgt*> widgets;
    for (ParamWgtContainer* panel : panels_)
        panel->collectProblems(widgets);
    return widgets;
}

ParamWgt* Form::findProblem() const {
    const std::vector<ParamWgt*> widgets = findProblems();
    return widgets.empty() ? nullptr : widgets.front();
}

void Form::setState(const ParamCollection& state) {
    {
        // The block ends before update, which would return at once while isBusy_ is set.
        const QScopedValueRollback busy(isBusy_, true);
        for (ParamWgtContainer* panel : panels_)
            panel->setState(state);
    }
    update();
}

void Form::getState(ParamCollection& state, QStringList& deletedPaths) const {
    for (const ParamWgtContainer* panel : panels_)
        panel->getState(state, deletedPaths);
}

ParamCollection Form::getNullState() const {
    ParamCollection state;
    for (const ParamWgtContainer* panel : panels_)
        panel->getNullState(state);
    return state;
}
