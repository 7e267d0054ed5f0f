// Viewports as scenes, graphic objects as trees of nodes.

#include "ogl/core/gltf/Exporter.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/core/Overlays.h"

#include <QStringList>
#include <set>

namespace GraphicsGLTF {

namespace {

// The name counts as taken in assignNodeNames, so an object that is itself called Camera0 becomes
// Camera0_2 and can't be confused with the camera's node.
const std::string cameraName = "Camera0";

// What tells an object from others, its own name last:
// "/DATA READER/CASE:a/DOMAIN:Fluid:/PLANE:Plane 1:Cartesian:0" gives a, Fluid, 0, Cartesian, Plane 1.
QStringList splitObjectName(const std::string& name) {
    if (name.empty())
        return {};
    const bool marked = name.front() == ':' || name.front() == '/';
    QStringList segments = QString::fromStdString(name.substr(marked)).split('/');
    // What stands before the first remaining slash is dropped: ":1/CONTOUR:A:Cartesian:0" and
    // ":/CONTOUR:A:Cartesian:0" give the same components. A name without slashes is its own last
    // segment and has to stay.
    if (segments.size() > 1)
        segments.removeFirst();
    QStringList last = segments.takeLast().split(':'), components;
    for (const QString& segment : segments) {
        const QStringList parts = segment.split(':');
        for (qsizetype i = 1; i < parts.size(); i += 2)
            components << parts[i];
    }
    // A longer last segment gives up its leading pairs until at most four parts are left:
    // K:a:L:b:C:0 yields a and goes on as K:b:C:0.
    for (; last.size() > 4; last.remove(1, 2))
        components << last[1];
    for (int taken = 0; taken < 3 && !last.isEmpty(); ++taken)
        components << last.takeLast();
    return components;
}

// Empties the components that all lists have at the same place.
void dropSharedComponents(std::map<int, QStringList>& lists) {
    for (qsizetype place = 0;; ++place) {
        std::vector<QString*> present;
        for (auto& [id, list] : lists)
            if (place < list.size())
                present.push_back(&list[place]);
        if (present.empty())
            return;
        // Where the strings at a place are all empty, the reference is the end itself: all_of then
        // holds for the empty range and doesn't read it.
        const auto reference = std::ranges::find_if_not(present, &QString::isEmpty);
        if (std::all_of(reference, present.end(), [&](const QString* text) { return *text == **reference; }))
            for (QString* text : present)
                text->clear();
    }
}

std::optional<LabelRecord> labelOf(const ObjectGeometry& geometry) {
    return geometry.legend ? legendAsLabel(*geometry.legend, geometry.colorMap) : geometry.label;
}

std::vector<double> three(const float* numbers) {
    return {numbers[0], numbers[1], numbers[2]};
}

// What an operation of the viewer's own drawing makes of the identity.
Matrix4 matrixAfter(const std::function<void(Graphics&)>& operation) {
    Graphics scratch;
    operation(scratch);
    return scratch.matrices.GetMatrix(MatrixStack::modelView);
}

} // namespace

// Gives the objects short names that differ: CONTOUR:A:Cartesian:0 twice and PLANE:B:Cartesian:0
// once share Cartesian and 0, which leaves A, A_2 and B. Must run before appendScene, since
// makeObjectNode looks names up with at(), which throws for an unknown id.
void Exporter::assignNodeNames() {
    std::map<int, QStringList> lists; // the object's own name first
    for (const auto& [id, object] : viewer_.objects())
        if (!object->IsDecoration())
            std::ranges::reverse(lists[id] = splitObjectName(object->name()));
    // Needed where nothing remains of a list because its components were all shared: the object
    // then takes its own name, the first of the original list.
    const std::map<int, QStringList> whole = lists;
    if (lists.size() > 1)
        dropSharedComponents(lists);
    std::set<std::string> taken{cameraName, ""};
    for (auto& [id, list] : lists) {
        list.removeAll(QString());
        const std::string wanted = (list.isEmpty() ? whole.at(id).value(0) : list.join('_')).toStdString();
        std::string name = wanted;
        for (int number = 2; !taken.insert(name).second; ++number)
            name = wanted + "_" + std::to_string(number);
        nodeNames_[id] = name;
    }
}

// The light angles go into members before the object nodes are made, because makeImageTexture
// turns reflections by them.
void Exporter::appendScene(const Viewport& viewport) {
    using namespace viewportParameter;
    lightAngleXToZ = viewport.GetParameterPointer(lightAngles)[0];
    lightAngleZToY = viewport.GetParameterPointer(lightAngles)[1];
    viewScale = std::max(viewport.view().scale, 1e-18f);
    const GraphicsSettings& settings = screen().settings;
    auto& scene = store.create<Scene>();
    scene.name = viewport.name();
    scene.backgroundType = settings.backgroundGradient;
    scene.color1 = makeValue("color1", {settings.background1.x, settings.background1.y, settings.background1.z});
    scene.color2 = makeValue("color2", {settings.background2.x, settings.background2.y, settings.background2.z});
    scene.rulerUnits = viewport.rulerUnits();
    scene.rulerScale = viewport.rulerScale();
    if (viewport.GetIntParameter(cuttingPlaneVisible))
        for (int i = 0; i < 3; ++i)
            scene.clipPoints.push_back(
                makeValue("p" + std::to_string(i), three(viewport.GetParameterPointer(cuttingPlane) + 3 * i)));
    scene.nodes.push_back(makeCameraNode(viewport));

    std::vector<jeqGraphicObj*> objects = viewport.objects();
    std::erase_if(objects, [](const jeqGraphicObj* o) { return o->IsDecoration() || !o->geometry(); });
    // The legends have a pass of their own ahead of the drawing: a legend may follow its plot in
    // the list, and makeObjectNode needs the range when it converts the plot.
    for (const jeqGraphicObj* object : objects)
        if (const auto label = labelOf(*object->geometry()))
            if (const auto range = readLegendRange(*label); range && !range->first.empty())
                legendRanges_.insert(*range);
    for (jeqGraphicObj* object : objects) {
        // An object in several viewports is converted once and its node shared by their scenes.
        // Null is remembered as well, for an object that gives nothing to draw.
        const auto [known, isNew] = objectNodes_.try_emplace(object->objectId());
        if (isNew)
            known->second = makeObjectNode(*object, viewport);
        if (known->second)
            scene.nodes.push_back(known->second);
    }
}

const Node* Exporter::makeCameraNode(const Viewport& viewport) {
    auto& node = store.create<Node>();
    auto& camera = store.create<Camera>();
    node.name = cameraName;
    node.camera = &camera;
    camera.orthographic = viewport.GetIntParameter(viewportParameter::orthographic) != 0;
    using Numbers = std::vector<std::pair<std::string, double>>;
    const Numbers numbers = camera.orthographic
                                ? Numbers{{"xmag", 1}, {"ymag", 1}, {"zfar", 1000}, {"znear", -1000}}
                                : Numbers{{"aspectRatio", 1}, {"yfov", 22.619864948}, {"zfar", 100000}, {"znear", 0.1}};
    for (const auto& [name, number] : numbers)
        camera.values.push_back(makeValue(name, {number}));
    // The viewer's matrix brings the scene before the eye, whereas a node's matrix places the
    // camera in the scene, so the one is the inverse of the other.
    const Matrix4 view = Matrix4::translation(0, 0, viewer_.GetFloatParameter(viewerParameter::eyeDistance)) *
                         matrixAfter([&](Graphics& g) { viewport.view().Apply(g.matrices); });
    Matrix4 placement;
    view.invert(placement);
    node.matrix = makeMatrix("matrix", placement);
    return &node;
}

Node& Exporter::makeNode(std::vector<const Node*> children, const Value* matrix) {
    auto& node = store.create<Node>();
    node.name.clear();
    node.children = std::move(children);
    node.matrix = matrix;
    return node;
}

// The mesh with its instances: a chain of nodes, each a step further, that all draw the same node.
Node& Exporter::makeCopies(const Mesh* mesh, const ObjectAttributes& a) {
    Node& original = makeNode({});
    original.mesh = mesh;
    if (a.numInstances <= 1)
        return original;
    const auto takeStep = [&](Graphics& g) {
        g.ApplyObjectTransform(a.replicationRotAngle, a.replicationRotAxis.data(), a.replicationTrans.data());
    };
    const Value* step = makeMatrix("matrix", matrixAfter(takeStep));
    const Node* chain = &makeNode({&original}, step);
    for (int i = 2; i < a.numInstances; ++i)
        chain = &makeNode({&original, chain}, step);
    return makeNode({&original, chain});
}

const Node* Exporter::makeObjectNode(jeqGraphicObj& object, const Viewport& viewport) {
    const ObjectGeometry& geometry = *object.geometry();
    const ObjectAttributes& a = object.attributes();
    if (!object.IsDrawn({}) || geometry.IsBackground())
        return nullptr;
    const QStringList components = splitObjectName(object.name());
    // Ranges are filed under the plot's own name, the last component. An object without a name
    // looks up the empty string, under which appendScene files nothing. The member is set anew
    // here, so that no range lingers from the object before.
    const auto range = legendRanges_.find(components.value(components.size() - 1).toStdString());
    currentLegendRange = range == legendRanges_.end() ? nullptr : &range->second;

    const auto label = labelOf(geometry);
    Primitives primitives = label                   ? convertLabel(object, *label)
                            : geometry.Has2DTexts() ? convertTextRecord(object)
                                                    : convertScene(object);
    Node* top = primitives.empty() ? nullptr : &makeDrawingNode(object, std::move(primitives));
    if (a.overlay && geometry.Has3DTexts()) {
        std::vector<const Node*> parts = makeTextNodes(object, viewport);
        if (top)
            parts.push_back(top);
        if (!parts.empty())
            top = &makeNode(parts);
    }
    if (!top)
        return nullptr;
    top->name = nodeNames_.at(object.objectId());
    top->visible = makeValue("visible", {1.0});
    return top;
}

// The drawing with its copies, where they stand.
Node& Exporter::makeDrawingNode(const jeqGraphicObj& object, Primitives primitives) {
    const ObjectAttributes& a = object.attributes();
    auto& mesh = store.create<Mesh>();
    mesh.primitives = std::move(primitives);

    const bool mirrored = a.mirrorPlaneVisible && a.mirrorPlane != std::array<float, 9>{};
    // Null only if the mirror image is to stand alone; the image then becomes the top, so the
    // offset below has a node to move.
    Node* top = !mirrored || a.visibilityMirrorBase ? &makeCopies(&mesh, a) : nullptr;
    if (mirrored) {
        const Matrix4 reflection = matrixAfter([&](Graphics& g) { g.ReflectInPlane(a.mirrorPlane.data()); });
        // A reflection reverses the sense in which faces turn, which matters for culling, so the
        // image has a mesh of its own. The copies are inside the reflection: the whole row is
        // mirrored.
        const Node& copies = makeCopies(mirrorMesh(mesh), a);
        Node& image = makeNode({&copies}, makeMatrix("matrix", reflection));
        top = top ? &makeNode({top, &image}) : &image;
    }
    // The offset comes last and moves copies and mirror image together. With both bases visible, 3
    // instances are drawn 3 * 2 * 2 = 12 times, from two meshes.
    if (object.HasOffsetTransform()) {
        const Matrix4 offset = matrixAfter([&](Graphics& g) { object.ApplyOffsetTransform(g); });
        Node& moved = makeNode({top}, makeMatrix("matrix", offset));
        top = a.visibilityTransformBase ? &makeNode({top, &moved}) : &moved;
    }
    return *top;
}

} // namespace GraphicsGLTF
