/*
 * Records what a user does in the window as a session file, has the engine replay it in batch
 * mode, and compares the output of both. The constructor starts the recording, the steps that
 * follow land in it, and expectSameInBatch() ends it and calls play() twice, for the fresh
 * recording and for the stored sample. Each replay has its own folder below the user's, so its
 * files can bear the same names.
 */
#include "Orvo/days/Day.h"

#include <QProcess>

namespace {

// Empty when it has succeeded; else what the program has said.
QString run(const QString& program, const QStringList& arguments, const QString& folder) {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.remove("DISPLAY");
    QProcess process;
    process.setProcessEnvironment(environment);
    process.setWorkingDirectory(folder);
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(program, arguments);
    // A program that does not start, crashes or takes more than five minutes counts as failed. The
    // message is then never empty, as it begins with the program's name.
    const bool isDone = process.waitForFinished(300'000) && process.exitStatus() == QProcess::NormalExit;
    return isDone && process.exitCode() == 0 ? QString() : program + " has failed: " + process.readAll();
}

// Of a movie, its first frames side by side.
QImage look(const QString& path) {
    if (!path.endsWith(".mp4"))
        return QImage(path);
    // The tile filter joins four frames into one row, written beside the movie: plate.mp4 gives
    // plate.mp4.png.
    EXPECT_EQ(run("ffmpeg", {"-y", "-i", path, "-vf", "tile=4x1", "-frames:v", "1", path + ".png"}, {}), "");
    return QImage(path + ".png");
}

// Without what tells where and when it was written.
std::string timeless(const QString& path, const QString& folder) {
    static const QRegularExpression moment(R"(\w{3} \w{3} +\d+ \d\d:\d\d:\d\d \d{4})");
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::ReadOnly)) << path.toStdString();
    return QString(file.readAll()).remove(folder + '/').remove(moment).toStdString();
}

} // namespace

Day::Day(const QString& session) : session_(session) {
    menu("Session", "New Session").chooseFile(session).menu("Session", "Start Recording");
}

Day& Day::load(const QString& results) {
    menu("File", "Load Results").chooseFile(results);
    while (QApplication::activeModalWidget() && !visible<QCheckBox>().isEmpty()) // notices, and the choice of domains
        press("OK");
    return *this;
}

Day& Day::closeCase() {
    menu("File", "Close").press("Close");
    return *this;
}

Day& Day::savePicture(const QString& name) {
    menu("File", "Save Picture").type("File", name).press("Save");
    return *this;
}

QString Day::play(const QString& folder, QString commands, const QStringList& inputs) {
    const QString place = file(folder);
    QDir().mkdir(place);
    for (const QString& input : inputs)
        QFile::link(file(input), place + '/' + input);
    QFile session(place + '/' + session_);
    EXPECT_TRUE(session.open(QFile::WriteOnly));
    // Without the path of the user's folder the names become relative, so the engine reads and
    // writes them in its working directory, which is this place.
    session.write(commands.remove(QFileInfo(place).path() + '/').toUtf8());
    session.close();
    EXPECT_EQ(run(LUMORA_BIN "/engine", {"-b", session_}, place), "");
    return place;
}

void Day::expectSameInBatch(const QStringList& inputs, const QStringList& texts, const QStringList& pictures) {
    menu("Session", "Stop Recording");
    const QString recorded = play("recorded", contents(session_), inputs);
    const QString sample = play("sample", contents(LUMORA_SAMPLES "/" + session_), inputs);
    for (const QString& name : texts)
        for (const QString& folder : {recorded, sample})
            EXPECT_EQ(timeless(folder + '/' + name, folder), timeless(file(name), QFileInfo(folder).path()))
                << name.toStdString();
    for (const QString& name : pictures)
        EXPECT_LT(difference(look(recorded + '/' + name), look(file(name))), 0.01) << name.toStdString();
}
