#pragma once

#include "yol/GuiProxy/EngineInterface.h"

namespace yol {

// What is worked out from lists of the engine, and only when one of these is another than before: comparing the
// answers for ten thousand objects takes a moment, reading them a hundred times as long.
//
//     FromAnswers<QStringSet> names({{"paths", "BOUNDARY"}}, [](const auto& answers) { ... });
//     names.get().contains("Inlet");
template <class Result>
class FromAnswers {
  public:
    using Answers = std::vector<EngineInterface::Records>;
    using WorkOut = std::function<Result(const Answers&)>; // looks at nothing but the answers

    // Questions as for EngineInterface::getRecords.
    FromAnswers(std::vector<QStringList> questions, WorkOut workOut)
        : questions_(std::move(questions)), workOut_(std::move(workOut)) {}

    // Stays as it is until the next call.
    const Result& get() {
        std::vector<std::string> texts;
        for (const QStringList& question : questions_)
            texts.push_back(engine().getRecordsText(question));
        if (!result_ || texts != texts_) {
            Answers answers;
            for (const std::string& text : texts)
                answers.push_back(EngineInterface::readRecords(text));
            result_ = workOut_(answers);
            texts_ = std::move(texts);
        }
        return *result_;
    }

  private:
    std::vector<QStringList> questions_;
    WorkOut workOut_;
    std::vector<std::string> texts_;
    std::optional<Result> result_;
};

} // namespace yol
