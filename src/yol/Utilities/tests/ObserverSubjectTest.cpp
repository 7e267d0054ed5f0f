/*
 * Checks that a subject copes with observers that detach and attach others or themselves while it
 * notifies them.
 */
#include "yol/Utilities/ObserverSubject.h"

#include <gtest/gtest.h>

namespace {

struct Listener : yol::Observer {
    std::function<void()> action;
    std::vector<int> heard;
    void update(yol::NotifyType type) override {
        heard.push_back(type);
        if (action)
            action();
    }
};

} // namespace

TEST(ObserverSubject, ObserversMayComeAndGoDuringANotice) {
    yol::ObserverSubject subject;
    Listener first;
    Listener second;
    // Runs within notify(3): the second observer goes before its turn, and the first gives up
    // types 3 and 5, then returns for 3 without being called again in this round.
    first.action = [&] {
        subject.detach(&second);
        subject.detach(&first);
        subject.attach(&first, 3);
    };
    subject.attach(&first, 3);
    subject.attach(&first, 5);
    subject.attach(&second, 3);
    subject.notify(3);
    subject.notify(5);
    EXPECT_EQ(first.heard, std::vector<int>{3});
    EXPECT_TRUE(second.heard.empty());
}
