#include "yol/ZAQCore/ReadSessionExecutor.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQCore/ObjectBlock.h"
#include "yol/ZAQCore/SessionUpdateStrategy.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

ReadSessionExecutor::ReadSessionExecutor(SessionUpdateStrategy* strategy, bool) : strategy_(strategy) {}

void ReadSessionExecutor::processContents(Names& lines, const std::string& file) {
    const FileReadingScope reading("Session");
    if (strategy_)
        strategy_->startUpdate();
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    const std::string text = StringUtilities::vectorToString(lines, '\n');
    ZAQLineReader reader(text);
    std::size_t begin = 0; // of the statement, with the comments before it
    int linesBefore = 0;
    bool isRead = false;
    try {
        while (!core.isTextStopped() && (isRead = false, reader.next())) {
            std::vector<ObjectBlock::Action> actions;
            if (reader.type == MiniZAQParser::OBJECT)
                ObjectBlock::read(reader, actions);
            const std::string statement = text.substr(begin, reader.position() - begin);
            isRead = true;
            runStatement(statement);
            linesBefore += static_cast<int>(std::count(statement.begin(), statement.end(), '\n'));
            begin = reader.position();
        }
    } catch (const Error& error) {
        const int line = !isRead                   ? reader.line
                         : core.getErrorLine() > 0 ? linesBefore + core.getErrorLine()
                                                   : reader.line;
        throw zaq::error("ReadSessionExecutor", "processContents",
                         UserMsg("%1, line %2: %3%4")
                             .arg(file)
                             .arg(line)
                             .arg(core.getErrorPrefix(error.getMessage()))
                             .arg(error.getMessage()),
                         error.getErrorType());
    }
}

void ReadSessionExecutor::runStatement(const std::string& statement) {
    if (!strategy_ || !strategy_->isUpdateActive()) {
        ZAQCoreAPI::instance()->processZAQ(statement, zaqUpdateNormal);
        return;
    }
    const Names lines = strategy_->updateContents(StringUtilities::stringToVector(statement, '\n'));
    ZAQCoreAPI::instance()->processZAQ(StringUtilities::vectorToString(lines, '\n'), zaqUpdateNormal);
}

} // namespace yol
