// Stored bytes as people write them down: "F1 23 07".
#pragma once
#include <string>
#include <string_view>

std::string hexOf(std::string_view bytes);

std::string bytesOfHex(std::string_view text);
