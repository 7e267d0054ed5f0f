"""check_scene.py NAME.gltf: has other programs read an exported scene, and prints the area of its faces and their extent."""
import json, math, os, subprocess, sys, tempfile

folder = os.path.dirname(os.path.abspath(sys.argv[1]))
scene = json.load(open(sys.argv[1], encoding="utf-8"), parse_constant=sys.exit)
entries = lambda section: scene.get(section, {}).values()
inside = lambda entry: os.path.join(folder, entry["path"])

for buffer in entries("buffers"):
    assert os.path.getsize(inside(buffer)) == buffer["byteLength"], buffer

with tempfile.TemporaryDirectory() as scratch:
    for pair in {(p["vertexShader"], p["fragmentShader"]) for p in entries("programs")}:
        files = [os.path.join(scratch, name) for name in ("shader.vert", "shader.frag")]
        for file, shader in zip(files, pair):
            open(file, "w").write("#version 100\n" + open(inside(scene["shaders"][shader])).read())
        subprocess.run(["glslangValidator", "-l", "--quiet", *files], check=True)

    # The same under the names of glTF 1.0, without the camera and what lies flat on the screen.
    scene["accessors"] = {**scene.pop("attributes", {}), **scene.pop("indices", {})}
    for accessor in entries("accessors"):
        accessor["componentType"] = 5123 if accessor["type"] == 5123 else 5126
        accessor["type"] = {35664: "VEC2", 35665: "VEC3"}.get(accessor["type"], "SCALAR")
    for entry in [*entries("buffers"), *entries("images"), *entries("shaders")]:
        entry["uri"] = os.path.relpath(inside(entry), folder)
    for material in entries("materials"):
        material.update(material.pop("instanceTechnique"))
    for node in entries("nodes"):
        node.pop("camera", None)  # assimp stumbles over orthographic ones
        primitives = scene["meshes"][node["mesh"]]["primitives"] if "mesh" in node else []
        for primitive in primitives:
            primitive["mode"] = primitive["primitive"]
            primitive["attributes"] = {"POSITION": primitive["attributes"]["POSITION"]}
        if primitives and not scene["techniques"][scene["materials"][primitives[0]["material"]]["technique"]]["is2D"]:
            node["meshes"] = [node["mesh"]]
    if not any("meshes" in node for node in entries("nodes")):
        sys.exit()
    scene["asset"]["version"] = "1.0"
    renamed, triangles = os.path.join(folder, "renamed.gltf"), os.path.join(scratch, "scene.stl")
    json.dump(scene, open(renamed, "w"))
    subprocess.run(["assimp", "export", renamed, triangles, "-fstl"], check=True, stdout=subprocess.DEVNULL)
    os.remove(renamed)
    facets = [[[float(x) for x in corner.split()[:3]] for corner in facet.split("vertex")[1:]]
              for facet in open(triangles).read().split("endloop")]

points = [corner for facet in facets if len(facet) == 3 for corner in facet]  # lines have two
area = 0
for a, b, c in zip(points[::3], points[1::3], points[2::3]):
    u, v = [q - p for p, q in zip(a, b)], [q - p for p, q in zip(a, c)]
    area += math.hypot(*(u[i - 2] * v[i - 1] - u[i - 1] * v[i - 2] for i in range(3))) / 2
print(area, *(end(axis) for axis in zip(*points) for end in (min, max)))
