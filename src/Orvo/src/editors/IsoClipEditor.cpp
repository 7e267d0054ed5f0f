/*
 * Edits an iso clip together with the limiters below it, which decide what stays visible.
 * LimiterList holds a working copy of all limiters: setState fills it from the applied state, the
 * list and the rows below it edit it, and getState hands it back with the paths to delete. Nothing
 * reaches the engine before that. The selected limiter is the one link between list and rows, so
 * changes of the selection go through select().
 */
#include "Orvo/src/editors/IsoClipEditor.h"

#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"

namespace {

const QString limiterType = "ISO CLIP LIMITER", limiterPrefix = "/ISO CLIP LIMITER:";
const Choices operations = {{"Greater Or Equal To", ">="}, {"Equal To", "="}, {"Less Or Equal To", "<="}};

// Gives lines such as "Pressure >= 5 [Pa]". An operation that is not in the table is shown as "=".
QString limiterItemText(const ParamMap& limiter) {
    const auto operation = std::ranges::find(operations, limiter.value("Limiter Operation"), &Choice::value);
    return limiter.value("Variable") + ' ' + (operation == operations.end() ? "=" : operation->text) + ' ' +
           limiter.value("Value");
}

// Takes what follows the last space: "Iso Clip Limiter 3" gives 3. A name that does not end in a
// number gives 0, which leaves the numbering alone.
int numberOf(const QString& path) {
    return path.section(' ', -1).toInt();
}

// False only when there are locations and all of them are lines. With nothing chosen yet the face
// settings stay in sight.
bool hasFaces(const Values& values) {
    const QStringList paths = getLocationPaths(values["Location List"]);
    return paths.isEmpty() || !std::ranges::all_of(paths, [](const QString& path) {
               return engine().isObjectInCategory(path, "line-only");
           });
}

} // namespace

// All limiters in a list, and under it the rows of the selected one.
class LimiterList : public ParamWgtContainer {
  public:
    explicit LimiterList(const Rows& tab) : values_(tab.values()) {
        const Rows rows = tab.inside(this);
        rows.note("Visibility parameters");
        list_ = &rows.add<ListParamWgt>({}).as<ListParamWgt>();
        list_->setVisibleRows(4);
        list_->addButton("new", "New", [this] { addClipLimiter(); });
        list_->addButton(
            "trash", "Delete", [this] { deleteClipLimiter(); }, true);
        connect(list_, &ParamWgt::stateChanged, this, &LimiterList::select);
        const Condition hasSelection = {[this](const Values&) { return !current_.isEmpty(); }};
        rows.note("To add new Visibility Parameter, use New button in toolbar next to list, or right-click on list.\n")
            .shownIf(!hasSelection);

        const Rows properties =
            rows.ofChild('/' + limiterType).group("Visibility Parameter Properties").shownIf(hasSelection);
        properties_ = &properties.container();
        addVariable(properties, "Variable");
        properties.row("Limiter Operation", "Visible where").choices(operations);
        addVariableValue(properties, "Value", "Value");
        addBoundaryValues(properties, "Variable Boundary Values", valueOf("Variable"));
        // Edits in the rows go straight into the working copy, so changing the selection
        // afterwards loses nothing.
        connect(properties_, &ParamWgt::changed, this, [this] { takeProperties(); });
    }

    bool isEmpty() const { return limiters_.empty(); }

    void addClipLimiter() {
        // Looks at the engine and at the working copy, since either may have numbers the other
        // lacks: a deleted limiter is still in the engine until Apply, a new one is not there yet.
        // With 1 and 2 in the engine and 1 and 3 in the list, the new one is number 4.
        int highest = 0;
        for (const QString& path : pathsInEngine())
            highest = std::max(highest, numberOf(path));
        for (const auto& [path, limiter] : limiters_)
            highest = std::max(highest, numberOf(path));
        const QString path = limiterPrefix + "Iso Clip Limiter " + QString::number(highest + 1);
        ParamMap& limiter = limiters_[path] = engine().getParamsForObjectType(limiterType);
        // Starts in the middle of the range of the variable, so 100 to 120 gives 110. Without a
        // known range the default value stays.
        if (const Range range = Range::ofVariable(limiter["Variable"]); !range.isEmpty())
            limiter["Value"] = withUnits((range.min + range.max) / 2, range.units);
        select(path);
        Q_EMIT changed(this, true);
    }

    // Fills the rows from the working copy and then marks the list. A path that is not in the
    // copy, such as an empty one, leaves nothing selected. While the rows are being filled,
    // takeProperties finds no current limiter and does nothing.
    void select(const QString& path) {
        current_.clear(); // so that the rows are not taken back half filled
        if (limiters_.contains(path)) {
            properties_->setState(limiters_[path]);
            current_ = path;
        }
        showList();
        Q_EMIT changed(this, false);
    }

    void setState(const ParamCollection& state) override {
        limiters_.clear();
        for (const auto& [path, limiter] : state)
            if (path.startsWith(limiterPrefix))
                limiters_[path] = limiter;
        // Keeps the selection if that limiter still exists, and otherwise takes the first. The
        // copy of current_ is needed: select() clears current_ before it reads its argument, which
        // would then be empty too.
        select(limiters_.contains(current_) || limiters_.empty() ? QString(current_) : limiters_.begin()->first);
    }

    // Deletions are not recorded but found by comparison. With 1 and 2 in the engine and 1 and 3
    // here, 1 and 3 are written and 2 is reported as deleted.
    void getState(ParamCollection& state, QStringList& deletedPaths) const override {
        for (const auto& [path, limiter] : limiters_)
            state[path] = limiter;
        for (const QString& path : pathsInEngine())
            if (!limiters_.contains(path))
                deletedPaths << path;
    }

    void getNullState(ParamCollection&) const override {}

  private:
    // The paths have the same form as the keys of limiters_, relative to the iso clip, so the two
    // can be compared directly.
    QStringList pathsInEngine() const {
        QStringList paths;
        for (const QString& name : engine().getObjectsByTypeAndPath(limiterType, values_.objectPath()))
            paths << limiterPrefix + name;
        return paths;
    }

    void deleteClipLimiter() {
        const auto deleted = limiters_.find(current_);
        if (deleted == limiters_.end())
            return;
        const auto next = limiters_.erase(deleted);
        // The selection moves on to the next limiter, or to the last one left when the end of the
        // list was deleted. Of 1, 2 and 3, deleting 2 selects 3, and deleting 3 selects 2.
        select(next != limiters_.end() ? next->first : limiters_.empty() ? QString() : limiters_.rbegin()->first);
        Q_EMIT changed(this, true);
    }

    void takeProperties() {
        if (current_.isEmpty())
            return;
        properties_->getState(limiters_[current_]);
        showList();
    }

    void showList() {
        Choices lines;
        for (const auto& [path, limiter] : limiters_)
            lines.push_back(Choice::named(path, limiterItemText(limiter)));
        // The lines come first, as the selected path can only be marked once its line is there.
        list_->setChoices(lines);
        list_->setValue(current_);
    }

    Values values_;
    ListParamWgt* list_;
    ParamWgt* properties_;
    ParamCollection limiters_; // by their paths below the iso clip
    // A key of limiters_, or empty when nothing is selected. The rows are shown only while it is
    // set.
    QString current_;
};

IsoClipEditor::IsoClipEditor(QWidget* parent, const QString& name)
    : ZAQObjectEditor(parent, name, {.type = "ISO CLIP", .autoLegend = true}) {
    const FormBuilder form(*this, "Iso Clip Editor");
    const Rows geometry = form.tab("Geometry");
    addDomains(geometry);
    addLocations(geometry, "Location List", "Locations",
                 {.categories = {"line", "surface"}, .multiple = true, .forPlot = true});
    limiters_ = new LimiterList(geometry);

    addColourTab(form);
    const Rows render = form.tab("Render");
    render.row("Iso Line Width").range(1, 10).slider();
    addFaceRender(render.section().shownIf({hasFaces}), FaceRender::surface);
    addViewTab(form);
}

bool IsoClipEditor::isReadyToApply() {
    // The order must match that of the buttons below, because the answer is used as the index of
    // the button.
    enum Answer { create, apply, cancel };
    const int answer =
        limiters_->isEmpty()
            ? MessageHandler::ask(QUserMsg("Data Is Missing"),
                                  translated("There are no visibility parameters defined.") + '\n' +
                                      translated("Would you like to create a parameter now or continue with apply?"),
                                  {QUserMsg("&Create"), QUserMsg("&Apply"), QUserMsg("Cancel")})
            : apply;
    if (answer == apply)
        return ZAQObjectEditor::isReadyToApply();
    // After Create the answer is still false: the new limiter has only default values, and the
    // user is to set them before pressing Apply again.
    if (answer == create) {
        getTabs()->setCurrentIndex(0);
        limiters_->addClipLimiter();
    }
    return false;
}

void IsoClipEditor::setSubObjSelected(const QString& path) {
    if (!path.startsWith(getPath() + limiterPrefix))
        return;
    getTabs()->setCurrentIndex(0);
    // Cuts off the path of the iso clip, as the limiters are keyed without it: "/ISO CLIP:A/ISO
    // CLIP LIMITER:B" becomes "/ISO CLIP LIMITER:B".
    limiters_->select(path.mid(getPath().size()));
}
