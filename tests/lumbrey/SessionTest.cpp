#include "tests/lumbrey/Session.h"

TEST(Session, PlaysItsClipsInOrder) {
    const auto session = Session::create();
    session->film->insertClipAtLast(Session::clip('g'));
    session->film->insertClipAtLast(Session::clip('b'));
    session->film->insertClip(Session::clip('r'), 0);
    EXPECT_EQ(session->story(), "r0 r5 r10 r15 g0 g5 g10 g15 b0 b5 b10 b15 ");
}
