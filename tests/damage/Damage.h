#pragma once

#include <functional>
#include <string>
#include <vector>

// Whatever a file holds, the engine plays it or refuses it: no crash, no hang, no gigabytes, no
// report of the sanitisers, and no success that doesn't play.
//
// To try a new kind of file, write a test beside the others:
//
//     TEST(Damaged, Themes) {
//         tryDamaged({fixture("theme.xml")}, 30, [](const Paths& copies) {
//             Theme theme;
//             if (theme.read(copies[0])) EXPECT_GT(theme.duration(), 0);
//         });
//     }
//
// A run in CI takes the few copies that the test asks for. By hand, as many as one likes; each has
// a number, by which a failure names it and which makes it again:
//
//     DAMAGE_COPIES=100000 build/tests/test_damage --gtest_filter='*Themes'
//     DAMAGE_FIRST=4711 DAMAGE_COPIES=1 build/tests/test_damage --gtest_filter='*Themes'

using Paths = std::vector<std::string>;

// Hands over copies of files that belong together, one of which is damaged. That happens in
// processes of their own, so a test may start the engine there, but must not do so before.
void tryDamaged(const Paths& files, int copies, const std::function<void(const Paths&)>& open);

// The same damage for the same number: wrong bits, lost parts, impossible sizes and numbers.
std::string damage(std::string content, unsigned number);
