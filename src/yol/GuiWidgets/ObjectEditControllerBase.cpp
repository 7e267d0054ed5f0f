#include "yol/GuiWidgets/ObjectEditControllerBase.h"

#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

void ObjectEditControllerBase::init(QWidget* container) {
    container_ = container;
    if (!container->layout())
        (new QHBoxLayout(container))->setContentsMargins(0, 0, 0, 0);
}

void ObjectEditControllerBase::editExistingObject(const QString& path) {
    editObject(path, false);
}

void ObjectEditControllerBase::editNewObject(const QString& pathOrTypeAndName) {
    editObject(pathOrTypeAndName.startsWith('/') ? pathOrTypeAndName : '/' + pathOrTypeAndName, true);
}

ZAQObjectEditor* ObjectEditControllerBase::editorFor(const QString& type, const QString& name) {
    QPointer<ZAQObjectEditor>& kept = editors_[type];
    if (kept || !(kept = createEditor(type, name)))
        return kept;
    kept->hide();
    kept->setCaptionEnabled(true);
    if (container_->layout()->indexOf(kept) < 0)
        container_->layout()->addWidget(kept);
    connect(kept, &ZAQObjectEditor::newObjectApplied, this, [this, editor = kept.get()](const QString& path) {
        if (editor == editor_) {
            isNew_ = false;
            activeObject_ = path; // the editor may have chosen another type or name
        }
    });
    connect(kept, &ZAQObjectEditor::legendWanted, this, &ObjectEditControllerBase::addAutoLegend);
    return kept;
}

bool ObjectEditControllerBase::settleEdits() {
    if (!editor_ || editor_->settleEdits())
        return true;
    Q_EMIT objectSelectionChanged(activeObject_);
    return false;
}

void ObjectEditControllerBase::editObject(const QString& path, bool isNew) {
    const QString object = getObjectForEdit(path);
    ZAQObjectEditor* editor = editorFor(QStringUtils::getTypeFromPath(object), QStringUtils::getNameFromPath(object));
    const bool isOpenAlready = editor && editor == editor_ && editor->getPath() == object && !isNew;
    if (!isOpenAlready && !settleEdits())
        return;
    if (editor != editor_)
        clearObjectEditor();
    if (!editor)
        return;
    editor_ = editor;
    activeObject_ = object;
    isNew_ = isNew;
    if (!isOpenAlready)
        editor->setPath(object);
    editor->updateZAQ();
    if (isNew) {
        editor->getTabs()->setCurrentIndex(0);
        setInitialGuiStateForNewObject();
    }
    if (path != object)
        editor->setSubObjSelected(path);
    editor->show();
    Q_EMIT objectSelectionChanged(path);
    if (isNew)
        editor->startTyping();
}

void ObjectEditControllerBase::clearObjectEditor(const QString& path) {
    if (!path.isEmpty() && path != activeObject_)
        return;
    if (editor_) {
        editor_->setTouched(false);
        editor_->hide();
    }
    editor_ = nullptr;
    activeObject_.clear();
}

void ObjectEditControllerBase::updatePanel(bool refresh) {
    if (!editor_)
        return;
    if (editor_->isStateApplied())
        isNew_ = false;
    else if (!isNew_ && !editor_->isValidAfterReload())
        return clearObjectEditor();
    activeObject_ = editor_->getPath();
    if (refresh)
        editor_->updateZAQ();
}

ZAQObjectEditor* ObjectEditControllerBase::getEditor() const {
    return editor_;
}
