#define DOCTEST_CONFIG_IMPLEMENT
#include <doctest/doctest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "framework/base/error.h"
#include "support/leaks.h"

// Every test program works on its own settings and without a screen, however it is started.
int main(int argc, char** argv) {
  char home[] = "/tmp/vr-test-XXXXXX";
  if (!mkdtemp(home)) return 2;
  setenv("XDG_CONFIG_HOME", home, 1);
  setenv("XDG_RUNTIME_DIR", home, 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  setenv("LC_ALL", "C.UTF-8", 1);
  setenv("TZ", "UTC", 1);
  doctest::Context context(argc, argv);
  int result = context.run();
  std::error_code ignored;
  std::filesystem::remove_all(home, ignored);
  vr::letThreadsEnd();
  return result;
}

// A failure that support code throws is told with its chain, and a fault of the resources with its place.
REGISTER_EXCEPTION_TRANSLATOR(const vr::CException& thrown) {
  if (auto* fault = dynamic_cast<const vr::CResourceException*>(&thrown); fault && !fault->place.empty())
    return fault->what();
  std::string chain;
  for (vr::QMErrorInfoPtr error = vr::QMErrorInfoPtr::FromException(); error; error = error->cause())
    chain += (chain.empty() ? "" : " <- ") + std::to_string(error.code().value) + " " + error->GetMessage();
  return chain.c_str();
}
