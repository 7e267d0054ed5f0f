#pragma once

#include <QString>
#include <utility>
#include <vector>

namespace yol {

// Writes one action line, with whatever needs it escaped:
//
//     QStringActionBuilder("savestate").addParam("filename", file).addParam("mode", "overwrite").getZAQ()
class QStringActionBuilder {
  public:
    explicit QStringActionBuilder(QString word) : word_(std::move(word)) {}

    QStringActionBuilder& addParam(const QString& word);
    QStringActionBuilder& addParam(const QString& name, const QString& value);

    // With its line break. Empty when the language cannot carry one of the values; the user has then been told.
    QString getZAQ() const;

  private:
    QString word_;
    std::vector<std::pair<QString, QString>> parameters_; // the name of a bare word is empty
};

} // namespace yol
