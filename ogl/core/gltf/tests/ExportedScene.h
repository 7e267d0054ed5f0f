#pragma once

#include "ogl/core/Matrix.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

// An exported scene as a viewer on WebGL would take it. An id that leads nowhere or an index beyond its vertices fails
// the test.
class ExportedScene {
  public:
    struct Drawn {
        QString name; // of its top node
        QJsonObject primitive, values, technique;
        Matrix4 matrix;
    };

    explicit ExportedScene(const std::string& path);

    QJsonObject entry(const char* section, const QJsonValue& id) const;
    std::vector<float> attribute(const Drawn&, const QString& semantic) const;
    std::vector<uint16_t> indices(const Drawn&) const;
    std::map<QString, double> checksums() const; // of the top nodes
    // With its own shaders, states and orthographic camera in OpenGL ES 2.
    QImage draw(int width, int height, QColor background) const;

    QJsonObject document;
    std::vector<Drawn> drawn; // of the first scene, every copy

  private:
    class Painter;
    void walk(const QJsonValue& id, const QString& name, const Matrix4& above);
    QByteArray file(const QJsonObject& entry) const;
    template <class T>
    std::vector<T> data(const QJsonObject& accessor) const;

    QDir folder_;
    Matrix4 view_;
};
