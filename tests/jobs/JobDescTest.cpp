/*
 * Checks that a job's length is the sum of its trimmed inputs, and that a long job splits into
 * parts that meet without gap or overlap.
 */
#include "kestrom/jobs/JobDesc.h"

#include <gtest/gtest.h>

#include "tests/support/Fixtures.h"

using namespace duzevuzuve;

TEST(JobDesc, SumsAndSplitsItsInputs) {
    JobDesc job;
    job.inputs = {JobInput(fixture("long_gop.mp4")), JobInput(fixture("bframes.mp4"))};
    job.inputs[1].trim.setRange(1000000, 3000000);
    // About 20 s of the whole film and 2 s of the trimmed one.
    EXPECT_NEAR(double(job.checkInputs()), 22e6, 1e5);
    EXPECT_TRUE(job.inputs[1].needTrim());
    EXPECT_FALSE(job.inputs[0].needTrim());

    job.inputs.pop_back();
    const auto parts = job.splitJobDesc();
    ASSERT_EQ(parts.size(), 2U);
    EXPECT_EQ(parts[0].inputs[0].trim.getEndUs(), 10000000);
    EXPECT_EQ(parts[1].inputs[0].trim.getStartUs(), 10000000);
    job.inputs[0].path = fixture("bframes.mp4");
    // What was probed belongs to the film at the old path.
    job.inputs[0].probed = false;
    EXPECT_EQ(job.splitJobDesc().size(), 1U);
}
