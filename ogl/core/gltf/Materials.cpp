// Every material has a technique of its own, whose shaders are written for just what it uses.

#include "ogl/core/gltf/Exporter.h"
#include "ogl/core/Graphics.h"
#include "ogl/core/KeyLines.h"

namespace GraphicsGLTF {

namespace {

using Numbers = std::vector<double>;

// Writes the two shaders of a look and gives the technique their parameters. In all texts, "#" stands for the number
// of the texture at hand.
class ShaderWriter {
  public:
    // A look with any normal is shaded, but lit only with normals at its vertices, in the scene
    // and with lighting on. The normal of a flat face just serves to fade it and to find
    // reflections.
    ShaderWriter(Exporter& exporter, const Look& look, Technique& technique)
        : exporter_(exporter), look_(look), technique_(technique), shaded_(look.vertexNormals || look.faceNormal),
          lit_(!look.placement && look.object->lighting && look.vertexNormals) {}

    // The steps build on each other: l_position, then l_eyePosition, then gl_Position, which
    // standUpright shifts afterwards. Declarations come first and also enter the parameters into
    // the technique.
    std::string vertexShader() {
        declareForVertices();
        add("void main() {\n"
            "vec4 l_position = vec4(a_position, 1.0);");
        if (look_.placement)
            placeOnScreen();
        else
            add("vec4 l_eyePosition = u_modelViewMatrix * l_position;");
        if (look_.mode == webgl::points)
            add(look_.hasSizes ? "gl_PointSize = a_pointSize;" : "gl_PointSize = u_pointSize;");
        if (shaded_) {
            add("v_eyePosition = l_eyePosition.xyz / l_eyePosition.w;");
            add(look_.vertexNormals ? "v_normal = u_normalMatrix * a_normal;"
                                    : "v_normal = u_normalMatrix * u_faceNormal;");
        }
        forTextures(&ShaderWriter::passCoordinates);
        add("gl_Position = u_projectionMatrix * l_eyePosition;");
        if (look_.views)
            standUpright();
        // Flat drawings are not tested for depth. A z of 0 keeps them between the near and far
        // planes, so they are not clipped.
        if (look_.placement)
            add("gl_Position.z = 0.0;");
        add("}");
        // Hands the text over and leaves it empty, so that the other shader starts afresh.
        return std::exchange(text_, {});
    }

    std::string fragmentShader() {
        declareForFragments();
        add("void main() {\n"
            "vec4 l_color = u_diffuse;");
        if (look_.opacity != 1)
            add("l_color.a *= u_opacity;");
        // Has to stand before the textures, as reflections are computed from l_normal.
        if (shaded_)
            add("vec3 l_normal = normalize(v_normal);");
        if (look_.views)
            hideWhole();
        // Colour maps come first, pictures lie over them, and the light falls on both. Another
        // order would change the look, for instance by leaving pictures unlit.
        forTextures(&ShaderWriter::applyColourMap);
        forTextures(&ShaderWriter::applyPicture);
        if (lit_)
            applyLight();
        // A flat face fades as it turns away from the viewer: at a tilt of 60 degrees half its
        // alpha is left, and edge on nothing.
        if (look_.faceNormal)
            add("l_color.a *= abs(l_normal.z);");
        // Points are drawn as squares in which gl_PointCoord runs from 0 to 1. The corners, 0.71
        // from the middle, are cut off.
        if (look_.mode == webgl::points) // round ones
            add("if (distance(gl_PointCoord, vec2(0.5)) > 0.5)\n"
                "discard;");
        // The light can add up to more than 1, so the sum is cut here.
        add("l_color = clamp(l_color, 0.0, 1.0);\n"
            "gl_FragColor = l_color;\n"
            "}");
        return std::exchange(text_, {});
    }

  private:
    std::string numbered(std::string text) const {
        // The position need not move on after a replacement, since digits contain no "#". For
        // texture 1, "u_texture#min" becomes "u_texture1min".
        for (size_t at = 0; (at = text.find('#', at)) != std::string::npos;)
            text.replace(at, 1, std::to_string(texture_));
        return text;
    }
    void add(const std::string& lines) { text_ += numbered(lines) + '\n'; }
    // Counts in the member texture_, because numbered() reads the number from there while the
    // given method writes its lines.
    void forTextures(void (ShaderWriter::*write)(const Texture&)) {
        for (texture_ = 0; texture_ < look_.textures.size(); ++texture_)
            (this->*write)(*look_.textures[texture_]);
    }

    // A variable "u_NAME" or "a_NAME", and the parameter NAME that feeds it.
    Parameter& declare(int type, const std::string& variable, const std::string& semantic = "") {
        static const std::map<int, std::string> types{
            {webgl::integer, "int"}, {webgl::scalar, "float"}, {webgl::vec2, "vec2"}, {webgl::vec3, "vec3"},
            {webgl::vec4, "vec4"},   {webgl::mat3, "mat3"},    {webgl::mat4, "mat4"}, {webgl::sampler2D, "sampler2D"}};
        auto& parameter = exporter_.store.create<Parameter>();
        parameter.variable = numbered(variable);
        // Drops the prefix of two characters, so every variable needs one. The rest has to equal
        // the name used in makeMaterial: "u_texture1min" is fed by "texture1min".
        parameter.name = parameter.variable.substr(2);
        parameter.semantic = semantic;
        parameter.type = type;
        // Both shaders add to the same list. No variable is declared in both, or its parameter
        // would be listed twice.
        technique_.parameters.push_back(&parameter);
        add((parameter.isAttribute() ? "attribute " : "uniform ") + types.at(type) + " " + variable + ";");
        return parameter;
    }
    // The number is a default in the technique, which a value of the same name in the material
    // replaces. Some, such as the point size and the position of the light, are set nowhere else.
    void declareWithValue(int type, const std::string& variable, const Numbers& numbers) {
        const Value* value = exporter_.makeValue("value", numbers);
        declare(type, variable).value = value;
    }
    static bool hasPairs(const Texture& texture) {
        // Planes yield two coordinates whatever the channels are. Other textures without both
        // channels get along with a single number.
        return texture.mapChannels == Texture::both || texture.coordinateSource == Texture::planes;
    }
    // Used for both shaders, because a varying must have the same type in each of them or the
    // program does not link.
    void declareVarying(const Texture& texture) {
        add(hasPairs(texture) ? "varying vec2 v_texCoord#;" : "varying float v_texCoord#;");
    }

    // --- Vertices ---

    void declareForVertices() {
        add("precision highp float;");
        declare(webgl::mat4, "u_projectionMatrix", "PROJECTION");
        declare(webgl::vec3, "a_position", "POSITION");
        // A flat drawing gets a matrix of its own in place of the model view matrix, so moving the
        // camera leaves it where it is.
        if (look_.placement) {
            const Matrix4 identity;
            declareWithValue(webgl::mat4, "u_matrix2D", Numbers(identity.m.begin(), identity.m.end()));
            // Without an attachment nothing is shifted, so placeOnScreen does not mention these
            // three either. The two conditions have to stay alike.
            if (look_.placement->attachment2D != 0) {
                declareWithValue(webgl::integer, "u_attachment2D", {0});
                declareWithValue(webgl::scalar, "u_width2D", {0});
                declareWithValue(webgl::scalar, "u_height2D", {0});
            }
        } else {
            declare(webgl::mat4, "u_modelViewMatrix", "MODELVIEW");
        }
        if (look_.views)
            declareAnchor();
        if (look_.mode == webgl::points && look_.hasSizes)
            declare(webgl::scalar, "a_pointSize", "POINTSIZE");
        else if (look_.mode == webgl::points)
            declareWithValue(webgl::scalar, "u_pointSize", {look_.object->pointSize});
        // Either kind of normal is turned into eye space by the same matrix.
        if (shaded_) {
            add("varying vec3 v_eyePosition;");
            declare(webgl::mat3, "u_normalMatrix", "MODELVIEWINVERSETRANSPOSE");
            add("varying vec3 v_normal;");
            if (look_.vertexNormals)
                declare(webgl::vec3, "a_normal", "NORMAL");
            else
                declareWithValue(webgl::vec3, "u_faceNormal", {0, 0, 1});
        }
        forTextures(&ShaderWriter::declareCoordinates);
    }

    void declareCoordinates(const Texture& texture) {
        // Reflections are missing here on purpose: their coordinates depend on the normal at each
        // pixel and are found in the fragment shader.
        if (texture.coordinateSource == Texture::attribute) {
            if (texture.isRanged()) {
                // The defaults 0 and 1 leave coordinates as they are; the material brings the real
                // ends.
                declareWithValue(webgl::scalar, "u_texture#min", {0});
                declareWithValue(webgl::scalar, "u_texture#max", {1});
            }
            declare(hasPairs(texture) ? webgl::vec2 : webgl::scalar, "a_texCoord#", texture.semantic());
            declareVarying(texture);
        } else if (texture.coordinateSource == Texture::planes) {
            declareVarying(texture);
            declareWithValue(webgl::vec4, "u_texture2DPlaneS#", texture.planeS->numbers);
            declareWithValue(webgl::vec4, "u_texture2DPlaneT#", texture.planeT->numbers);
            declareWithValue(webgl::mat4, "u_texture2DMatrix#", texture.matrix->numbers);
        }
    }

    void placeOnScreen() {
        // The projection squeezes x and y to the shape of the window. Dividing the translation by
        // its factors beforehand cancels this for the place, but not for the drawing around it.
        // With a factor of 0.5 and l_x of 0.8, a point 0.2 further right moves from 1.0 to 1.8 and
        // ends at 0.9, which is 0.8 + 0.5 * 0.2.
        add("float l_x = u_matrix2D[3][0];\n"
            "float l_y = u_matrix2D[3][1];\n"
            "vec4 l_eyePosition = u_matrix2D * l_position;\n"
            "l_eyePosition.x += l_x / u_projectionMatrix[0][0] - l_x;\n"
            "l_eyePosition.y += l_y / u_projectionMatrix[1][1] - l_y;");
        // GLSL ES 1.00 has no remainder for integers, hence the multiplication. The drawing hangs
        // by its low corner, so at the high side it moves back by its whole size and in the middle
        // by half.
        if (look_.placement->attachment2D != 0)
            add("int l_xAttachment = u_attachment2D / 4;\n"
                "int l_yAttachment = u_attachment2D - l_xAttachment * 4;\n"
                "if (l_xAttachment == 2)\n"
                "l_eyePosition.x -= u_width2D;\n"
                "else if (l_xAttachment == 3)\n"
                "l_eyePosition.x -= u_width2D / 2.0;\n"
                "if (l_yAttachment == 2)\n"
                "l_eyePosition.y -= u_height2D;\n"
                "else if (l_yAttachment == 3)\n"
                "l_eyePosition.y -= u_height2D / 2.0;");
    }

    // Here a_position is the anchor itself, and a_offset tells how far the vertex lies from it on
    // the screen. Both varyings have to be repeated in declareForFragments.
    void declareAnchor() {
        declare(webgl::vec3, "a_offset", "OFFSET");
        declare(webgl::vec3, "a_views", "VIEWS");
        add("varying vec3 v_views;\n"
            "varying vec3 v_towardsEye;");
    }

    // Offsets are parts of the screen, which shows 2 units at the distance of 5 from the eye. What is anchored stands
    // before all else, for it is left out as a whole where its anchor is hidden.
    void standUpright() {
        // A parallel projection has 1 in its last element, a perspective one 0. In perspective,
        // the factor w / 5 makes up for the later division by w: with a projection factor of 5, an
        // offset of 0.1 comes out as 0.1 at distance 5 as well as at 20. Anchors behind the eye
        // have no positive w and are not brought forward. Multiplying the vector from the left
        // applies the transposed matrix, which turns the direction back into that of the model.
        add("bool l_flat = u_projectionMatrix[3][3] == 1.0;\n"
            "float l_scale = l_flat ? 1.0 : gl_Position.w / 5.0;\n"
            "gl_Position.x += u_projectionMatrix[0][0] * a_offset.x * l_scale;\n"
            "gl_Position.y += u_projectionMatrix[1][1] * a_offset.y * l_scale;\n"
            "if (gl_Position.w > 0.0)\n"
            "gl_Position.z = -0.99 * gl_Position.w;\n"
            "v_views = a_views;\n"
            "v_towardsEye = (vec4(l_flat ? vec3(0.0, 0.0, 1.0) : -l_eyePosition.xyz, 0.0) * u_modelViewMatrix).xyz;");
    }

    // The directions from which an anchor is seen lie in a square as on an octahedron that is laid flat.
    void hideWhole() {
        // Dividing by the sum of the parts puts the direction on an octahedron, whose lower half
        // is folded outwards. Straight up gives the middle, 0.5, 0.5, and straight down a corner,
        // 1, 1. The clamp stays half a pixel inside the square, so that filtering does not mix in
        // the square of a neighbour. The direction is that of the anchor, so all pixels of a text
        // agree.
        add("vec3 l_d = v_towardsEye / (abs(v_towardsEye.x) + abs(v_towardsEye.y) + abs(v_towardsEye.z));\n"
            "if (l_d.z < 0.0)\n"
            "l_d.xy = (1.0 - abs(l_d.yx)) * vec2(l_d.x < 0.0 ? -1.0 : 1.0, l_d.y < 0.0 ? -1.0 : 1.0);\n"
            "vec2 l_place = clamp(0.5 + 0.5 * l_d.xy, " +
            formatFloat(0.5 / Surroundings::side) + ", " + formatFloat(1 - 0.5 / Surroundings::side) +
            ");\n"
            "if (texture2D(u_seenFrom, v_views.xy + v_views.z * l_place).r < 0.5)\n"
            "discard;");
    }

    void passCoordinates(const Texture& texture) {
        // The braces give each texture a scope of its own, so the local names can be used again
        // for the next one.
        add("{");
        // The position before the model view matrix is used, so the picture stays fixed to the
        // object when the camera moves.
        if (texture.coordinateSource == Texture::planes) {
            add("vec2 l_texCoord = vec2(dot(l_position, u_texture2DPlaneS#), dot(l_position, u_texture2DPlaneT#));\n"
                "v_texCoord# = (u_texture2DMatrix# * vec4(l_texCoord, 0.0, 1.0)).xy;");
        } else if (texture.logarithmic || texture.isRanged()) {
            const std::string value = hasPairs(texture) ? "a_texCoord#.x" : "a_texCoord#";
            // The logarithm comes before the range, whose ends are then exponents: 100 in a range
            // from 0 to 3 becomes 2 and then 0.67.
            add("float l_texCoord = " + (texture.logarithmic ? "log(" + value + ") / log(10.0)" : value) + ";");
            if (texture.isRanged())
                add("l_texCoord = (l_texCoord - u_texture#min) / (u_texture#max - u_texture#min);");
            // Values beyond the range take the colours at its ends. The second coordinate, if
            // there is one, passes unchanged.
            add("l_texCoord = clamp(l_texCoord, 0.0, 1.0);");
            add(hasPairs(texture) ? "v_texCoord# = vec2(l_texCoord, a_texCoord#.y);" : "v_texCoord# = l_texCoord;");
        } else if (texture.coordinateSource == Texture::attribute) {
            add("v_texCoord# = a_texCoord#;");
        }
        add("}");
    }

    // --- Fragments ---

    void declareForFragments() {
        add("precision highp float;");
        if (look_.opacity != 1)
            declareWithValue(webgl::scalar, "u_opacity", {1});
        if (lit_) {
            // This Graphics draws nothing; it just turns the two angles into a direction.
            Graphics scratch;
            scratch.settings.lightAngles[0] = exporter_.lightAngleXToZ;
            scratch.settings.lightAngles[1] = exporter_.lightAngleZToY;
            // So far away, the light has practically the same direction everywhere. It is given in
            // eye space and therefore moves with the viewer and not with the model.
            const Vec3f far = 100000 * scratch.LightDirection();
            declareWithValue(webgl::vec3, "u_lightPosition", {far.x, far.y, far.z});
        }
        if (shaded_)
            add("varying vec3 v_eyePosition;\n"
                "varying vec3 v_normal;");
        if (look_.views) {
            declare(webgl::sampler2D, "u_seenFrom");
            add("varying vec3 v_views;\n"
                "varying vec3 v_towardsEye;");
        }
        forTextures(&ShaderWriter::declareSampler);
        // White by default, so that a look without a colour shows its textures unchanged.
        declareWithValue(webgl::vec4, "u_diffuse", {1, 1, 1, 1});
    }

    void declareSampler(const Texture& texture) {
        declare(webgl::sampler2D, "u_texture#");
        // Reflections have no varying, since the vertex shader passes no coordinates for them.
        if (texture.coordinateSource == Texture::reflection)
            declareWithValue(webgl::mat4, "u_texture2DMatrix#", texture.matrix->numbers);
        else
            declareVarying(texture);
    }

    // Leaves l_texCoord behind in the block that the caller has opened. A reflection is looked up
    // as on a picture of a sphere: a surface that faces the viewer reflects to 0, 0, 1, so l_m is
    // 0.25 and the middle of the picture, 0.5, 0.5, is taken. A single number gets 0 as its second
    // coordinate.
    void takeCoordinates(const Texture& texture) {
        if (texture.coordinateSource == Texture::reflection)
            add("vec3 l_r = reflect(normalize(v_eyePosition), l_normal);\n"
                "l_r.z += 1.0;\n"
                "float l_m = 0.5 * inversesqrt(dot(l_r, l_r));\n"
                "vec4 l_c = vec4(l_r.x * l_m + 0.5, l_r.y * l_m + 0.5, 0.0, 1.0);\n"
                "vec2 l_texCoord = (u_texture2DMatrix# * l_c).xy;");
        else
            add(hasPairs(texture) ? "vec2 l_texCoord = v_texCoord#;" : "vec2 l_texCoord = vec2(v_texCoord#, 0);");
    }

    void applyColourMap(const Texture& texture) {
        // The opposite of the test in applyPicture, so each texture is applied exactly once
        // although both methods run over all of them.
        if (!texture.isColourMap())
            return;
        add("{");
        takeCoordinates(texture);
        // Multiplies alpha too, which is how a colour map makes a surface transparent. Pictures
        // change the colour alone.
        add("vec4 l_texelColor = texture2D(u_texture#, l_texCoord);\n"
            "l_color *= l_texelColor;\n"
            "}");
    }

    // As Graphics.h tells it.
    void applyLight() {
        // The normal is turned over on back faces, so both sides are lit. The factor runs from
        // 0.45 in full shade to 1.2 where the surface faces both the light and the viewer.
        add("vec3 l_seen = gl_FrontFacing ? l_normal : -l_normal;\n"
            "vec3 l_VP = normalize(u_lightPosition - v_eyePosition);\n"
            "float l_diffuse = max(dot(l_seen, l_VP), 0.0);\n"
            "l_color.rgb *= 0.45 + 0.3 * max(l_seen.z, 0.0) + 0.45 * l_diffuse;");
        // The highlight is added after the multiplication and so stays white on any colour. The
        // test keeps it off surfaces that the light does not reach.
        if (look_.object->specular)
            add("if (l_diffuse > 0.0)\n"
                "l_color.rgb += 0.6 * pow(max(dot(l_seen, normalize(l_VP + vec3(0.0, 0.0, 1.0))), 0.0), 100.0);");
    }

    void applyPicture(const Texture& texture) {
        if (texture.isColourMap())
            return;
        add("{");
        takeCoordinates(texture);
        // In GLSL, mod gives a positive rest for negative numbers too, so -0.25 becomes 0.75 and
        // the test below always holds. Without repetition, the surface keeps its colour outside
        // the picture.
        if (texture.repeat)
            add("l_texCoord.x = mod(l_texCoord.x, 1.0);\n"
                "l_texCoord.y = mod(l_texCoord.y, 1.0);");
        add("if (l_texCoord.x >= 0.0 && l_texCoord.x <= 1.0 && l_texCoord.y >= 0.0 && l_texCoord.y <= 1.0) {\n"
            "vec4 l_texelColor = texture2D(u_texture#, l_texCoord);");
        // An overlaid picture covers by its own alpha, and a multiplied one tints. With any other
        // mode the colour stays as it is.
        if (texture.blendMode == Texture::overlaid)
            add("l_color.rgb = mix(l_color.rgb, l_texelColor.rgb, l_texelColor.a);");
        else if (texture.blendMode == Texture::multiplied)
            add("l_color.rgb *= l_texelColor.rgb;");
        add("}\n"
            "}");
    }

    Exporter& exporter_;
    const Look& look_;
    Technique& technique_;
    bool shaded_, lit_;
    std::string text_;
    size_t texture_ = 0;
};

} // namespace

const Material* Exporter::makeMaterial(const Look& look) {
    auto& material = store.create<Material>();
    // The names have to be those of the parameters that ShaderWriter declares, without their
    // prefix.
    const auto set = [&](const std::string& name, Numbers numbers) {
        material.values.push_back(makeValue(name, std::move(numbers)));
    };
    if (const auto normal = look.faceNormal)
        set("faceNormal", {normal->x, normal->y, normal->z});
    // Alpha is 1 here, because opacity is a value and a factor of its own.
    if (const auto colour = look.diffuse)
        set("diffuse", {colour->r / 255., colour->g / 255., colour->b / 255., 1});
    for (size_t i = 0; i < look.textures.size(); ++i) {
        // The name is read again below, after set has created further values, so the store must
        // not move its objects.
        auto& value = store.create<Value>();
        value.name = "texture" + std::to_string(i);
        value.reference = look.textures[i];
        material.values.push_back(&value);
        if (look.textures[i]->isRanged()) {
            set(value.name + "min", {look.textures[i]->rangeMin});
            set(value.name + "max", {look.textures[i]->rangeMax});
        }
    }
    if (look.views) {
        auto& value = store.create<Value>();
        value.name = "seenFrom";
        value.reference = look.views;
        material.values.push_back(&value);
    }
    if (const Data2D* placement = look.placement) {
        // The value already bears the name "matrix2D" and is shared by all drawings with this
        // placement.
        material.values.push_back(placement->matrix2D);
        if (placement->attachment2D != 0) {
            set("attachment2D", {static_cast<double>(placement->attachment2D)});
            set("width2D", {placement->width2D});
            set("height2D", {placement->height2D});
        }
    }
    if (look.opacity != 1)
        set("opacity", {look.opacity});

    auto& technique = store.create<Technique>();
    // Has to be set before addTechniqueStates, which reads it.
    technique.is2D = look.placement != nullptr;
    ShaderWriter writer(*this, look, technique);
    // Writing the shaders also fills the parameters of the technique, so each of the two is called
    // exactly once.
    const std::string vertexSource = writer.vertexShader(), fragmentSource = writer.fragmentShader();
    auto& program = store.create<Program>();
    program.vertexShader = makeShader(vertexSource);
    program.fragmentShader = makeShader(fragmentSource);
    program.checksum.combine(program.vertexShader->checksum).combine(program.fragmentShader->checksum);
    technique.program = &program;
    addTechniqueStates(look, technique);
    material.technique = &technique;
    return &material;
}

// Equal texts share one file.
const Shader* Exporter::makeShader(const std::string& source) {
    const auto& known = store.all<Shader>();
    // The whole source is compared, so shaders count as equal only if they agree in every
    // character.
    if (const auto found = std::ranges::find(known, source, &Shader::source); found != known.end())
        return &*found;
    auto& shader = store.create<Shader>();
    shader.source = source;
    shader.path = writeFile(shader, ".glsl", source);
    return &shader;
}

const State* Exporter::makeState(const std::string& name, double value) {
    auto& state = store.create<State>();
    state.name = name;
    state.values = {makeValue(name, {value})};
    return &state;
}

void Exporter::addTechniqueStates(const Look& look, Technique& technique) {
    const auto add = [&](const std::string& name, double value) { technique.states.push_back(makeState(name, value)); };
    const auto fades = [](const Texture* texture) { return (texture->mapChannels & Texture::transparency) != 0; };
    // The same condition for opacity decides whether the shader has a factor for it. A single
    // texture with transparency is enough to blend.
    const bool blending = look.opacity != 1 || std::ranges::any_of(look.textures, fades);
    // Flat drawings and anchored texts are seen from both sides, whatever the object says.
    const int culling = look.mode == webgl::triangles && !technique.is2D && !look.views ? look.object->cullingMode : 0;
    add("depthTestEnable", !technique.is2D);
    add("blendEnable", blending);
    // What is transparent leaves no depth behind, or it would hide things behind it that are drawn
    // later.
    add("depthMask", !blending);
    add("cullFaceEnable", culling > 0);
    if (culling > 0)
        add("cullFace", culling == SurfaceStyle::backFaces ? webgl::back : webgl::front);
    // Lines and points leave here, as the offset below concerns filled faces. Lines of labels and
    // texts are 1 wide, whatever width the object has.
    if (look.mode == webgl::lines)
        return add("lineWidth", technique.is2D || look.views ? 1 : look.object->lineWidth);
    if (look.mode == webgl::points)
        return;
    add("polygonOffsetFillEnable", 1);
    auto& offset = store.create<State>();
    offset.name = "polygonOffset";
    // The factor grows by a half with each step, so 4 steps give 2.
    offset.values = {makeValue("factor", {look.object->offsetSteps() * 0.5}), makeValue("units", {1})};
    technique.states.push_back(&offset);
}

// The same data for a node that mirrors them, where the front of a face turns its corners clockwise.
const Mesh* Exporter::mirrorMesh(const Mesh& mesh) {
    const auto copyOf = [this]<class Kind>(const Kind& original) -> Kind& {
        Kind& copy = store.create<Kind>();
        // The assignment below overwrites the whole object, including the part that tells it from
        // others in the store. That part is saved first and then put back. Pointers are copied as
        // they are, so the copy shares what it refers to.
        const Object identity = copy;
        copy = original;
        static_cast<Object&>(copy) = identity;
        return copy;
    };
    Mesh& image = copyOf(mesh);
    // Primitives that shared a material share its mirrored copy as well: three primitives with two
    // materials give two copies.
    std::map<const Material*, const Material*> mirrored;
    // The entry is a reference into the list of the copy, so replacing it leaves the given mesh as
    // it was.
    for (const Primitive*& entry : image.primitives) {
        Primitive& primitive = copyOf(*entry);
        const Material*& known = mirrored[entry->material];
        if (!known) {
            Material& material = copyOf(*entry->material);
            Technique& technique = copyOf(*material.technique);
            // Added to a copy of the technique, because the original still serves the nodes that
            // are not mirrored. Without this state, culling and gl_FrontFacing would take the
            // wrong side for the front. The program is shared.
            technique.states.push_back(makeState("frontFace", webgl::clockwise));
            material.technique = &technique;
            known = &material;
        }
        primitive.material = known;
        entry = &primitive;
    }
    return &image;
}

} // namespace GraphicsGLTF
