// A machine with a registry, a folder for libraries and a system's log of its own, and a fresh logger.
#pragma once
#include <doctest/doctest.h>

#include <string>
#include <vector>

#include "mxlib/text/string.h"
#include "support/folder.h"

using LogLines = std::vector<std::string>;

class TestMachine {
 public:
  TestMachine();
  ~TestMachine();

  // Copies a test module into the folder of libraries, and answers its path there.
  std::string install(const std::string& module, const std::string& fileName) const;
  void registerLogger(const std::string& keyName, const std::string& path) const;
  // Registers the library that gets assertions and traces, and starts the logger.
  void listen() const;

  // Each answers what has come since it was last asked.
  LogLines journal() const;     // the calls of logging libraries
  LogLines assertions() const;  // the expressions and explanations of those in the journal
  LogLines systemLog() const;   // "priority text"

  TestFolder folder;
};

template <>
struct doctest::StringMaker<LogLines> {
  static String convert(const LogLines& lines) {
    std::string all;
    for (auto& line : lines) all += "\n" + line;
    return all.c_str();
  }
};
template <>
struct doctest::StringMaker<vr::SString> {
  static String convert(const vr::SString& text) { return text.c_str(); }
};
