// The logging libraries of the tests note each call as a line in the file that this variable names.
#pragma once
#include <cstdio>
#include <cstdlib>
#include <string>

inline constexpr char kJournalVariable[] = "VR_TEST_JOURNAL";
inline constexpr unsigned kRefusedMessage = 1, kThrowingMessage = 2;

inline int note(const std::string& line) {
  FILE* journal = fopen(getenv(kJournalVariable), "a");
  fprintf(journal, "%s\n", line.c_str());
  fclose(journal);
  return 1;
}

inline int noteEvent(const char* entry, unsigned type, unsigned category, unsigned id,
                     const std::string& rest) {
  if (id == kRefusedMessage) return 0;
  if (id == kThrowingMessage) throw id;
  return note(entry + (" " + std::to_string(type)) + " " + std::to_string(category) + " " +
              std::to_string(id) + rest);
}

inline std::string listOf(unsigned count, const char* const* arguments) {
  std::string list;
  for (unsigned i = 0; i < count; ++i) list += std::string(" [") + arguments[i] + "]";
  return list;
}
