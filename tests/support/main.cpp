#define DOCTEST_CONFIG_IMPLEMENT
#include <doctest/doctest.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <iostream>

#include "framework/base/error.h"
#include "platform/window/script.h"
#include "support/leaks.h"
#include "support/seeds.h"

namespace {

// A case that waits for ever ends the program, which then tells its name. Else that would be killed in
// silence. Who asks for random seeds has chosen how long it takes.
constexpr unsigned kLongestCase = 600;  // seconds

// A program fails when one of its cases brought up a message box that it neither answered nor took from
// DialogScript::failures().
struct UnnoticedMessages : doctest::IReporter {
  static inline std::string found;
  const doctest::TestCaseData* running = nullptr;

  explicit UnnoticedMessages(const doctest::ContextOptions&) {}
  void look() {
    const std::string left = vr::DialogScript::failures();
    if (left.find("nobody answered") == left.npos) return;
    found += std::string(running->m_file.c_str()) + ":" + std::to_string(running->m_line) + ": ERROR: \"" +
             running->m_name + "\" left messages unnoticed:\n" + left;
  }
  void test_case_start(const doctest::TestCaseData& started) override {
    running = &started;
    if (!vr::areSeedsAsked()) alarm(kLongestCase);
  }
  void test_case_reenter(const doctest::TestCaseData&) override { look(); }
  void test_case_end(const doctest::CurrentTestCaseStats&) override { look(); }

  void report_query(const doctest::QueryData&) override {}
  void test_run_start() override {}
  void test_run_end(const doctest::TestRunStats&) override {}
  void test_case_exception(const doctest::TestCaseException&) override {}
  void subcase_start(const doctest::SubcaseSignature&) override {}
  void subcase_end() override {}
  void log_assert(const doctest::AssertData&) override {}
  void log_message(const doctest::MessageData&) override {}
  void test_case_skipped(const doctest::TestCaseData&) override {}
};
REGISTER_LISTENER("unnoticed messages", 1, UnnoticedMessages);

}  // namespace

// Every test program works on its own settings and without a screen, however it is started.
int main(int argc, char** argv) {
  char home[] = "/tmp/vr-test-XXXXXX";
  if (!mkdtemp(home)) return 2;
  setenv("XDG_CONFIG_HOME", home, 1);
  setenv("XDG_RUNTIME_DIR", home, 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  setenv("LC_ALL", "C.UTF-8", 1);
  setenv("TZ", "UTC", 1);
  signal(SIGALRM, [](int) { abort(); });
  doctest::Context context(argc, argv);
  int result = context.run();
  if (!UnnoticedMessages::found.empty()) {
    std::cout << UnnoticedMessages::found << std::flush;
    if (!result) result = 1;
  }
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
