// For fuzzers whose inputs run through much of the library. By default libFuzzer weighs its corpus by how
// rare each of the inputs' features is. These inputs have tens of thousands of them, and the weighing takes
// several times as long as the runs. Naming new functions loads all symbols of the library each time.
#pragma once
#include <vector>

// What stands on the command line comes later, and so wins.
extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments) {
  static char unweighed[] = "-entropic=0", unnamed[] = "-print_funcs=0";
  static std::vector<char*> all(*arguments, *arguments + *count);
  all.insert(all.begin() + 1, {unweighed, unnamed});
  *count = int(all.size());
  all.push_back(nullptr);
  *arguments = all.data();
  return 0;
}
