#pragma once

#include "yol/GuiProxy/EngineInterface.h"

namespace yol {

// What is worked out from lists of the engine, and only when one of these is another than before. The engine tells
// which may be: making and comparing the answers for ten thousand objects takes a moment, reading them a hundred times
// as long.
//
//     FromAnswers<QStringSet> names({{"paths", "BOUNDARY"}}, [](const auto& answers) { ... });
//     names.get().contains("Inlet");
template <class Result>
class FromAnswers {
  public:
    using Answers = std::vector<EngineInterface::Records>;
    using WorkOut = std::function<Result(const Answers&)>; // looks at nothing but the answers

    // Questions as for EngineInterface::getRecords, of plain words.
    FromAnswers(std::vector<QStringList> questions, WorkOut workOut)
        : questions_(std::move(questions)), workOut_(std::move(workOut)) {
        for (const QStringList& question : questions_)
            requests_ << question.join('\t');
    }

    // Stays as it is until the next call.
    const Result& get() {
        const EngineInterface::Records versions = engine().getRecords(QStringList("versions") + requests_);
        bool isNew = !result_;
        texts_.resize(questions_.size());
        for (std::size_t i = 0; i < questions_.size(); ++i)
            if (i >= versions.size() || i >= versions_.size() || versions[i] != versions_[i]) {
                std::string text = engine().getRecordsText(questions_[i]);
                isNew = isNew || text != texts_[i];
                texts_[i] = std::move(text);
            }
        versions_ = versions;
        if (isNew) {
            Answers answers;
            for (const std::string& text : texts_)
                answers.push_back(EngineInterface::readRecords(text));
            result_ = workOut_(answers);
        }
        return *result_;
    }

  private:
    std::vector<QStringList> questions_;
    WorkOut workOut_;
    QStringList requests_; // the questions as the engine reads them
    EngineInterface::Records versions_;
    std::vector<std::string> texts_;
    std::optional<Result> result_;
};

} // namespace yol
