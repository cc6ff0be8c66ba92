// The controls of "Enter Parameter Values".
#pragma once
#include <cstdint>

inline constexpr uint16_t kDialog = 22744, kParameters = 17588, kPrompt = 17382, kIsNull = 17653,
                          kDiscrete = 17655, kDate = 17399, kAddDiscrete = 17654, kFromDefaults = 17515,
                          kStart = 17535, kEnd = 16926, kIncludesStart = 17557, kIncludesEnd = 17558,
                          kNoLower = 17559, kNoUpper = 17560, kStartDate = 17401, kEndDate = 17404,
                          kAddRange = 17536, kList = 17402, kDelete = 17564;
