// Bytes as hexadecimal numbers and quoted texts; "x5" repeats the byte before it. Behind "//" stands what
// they mean.
#pragma once
#include <sstream>

#include "support/hex.h"

inline std::string spelledOut(const std::string& text) {
  std::string bytes;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line.substr(0, line.find("//")));
    for (std::string word; words >> word;) {
      if (word[0] == '"')
        bytes += word.substr(1, word.size() - 2);
      else if (word[0] == 'x')
        bytes.append(std::stoul(word.substr(1)) - 1, bytes.back());
      else
        bytes += bytesOfHex(word);
    }
  }
  return bytes;
}
