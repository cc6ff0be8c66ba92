// Work in other processes: forked, so that they begin with what the test has prepared.
#pragma once
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <vector>

class Processes {
 public:
  // The answer becomes the exit code; a child that throws ends with 99.
  void start(const std::function<int()>& work) {
    pid_t child = fork();
    if (child) {
      children_.push_back(child);
      return;
    }
    int code = 99;
    try {
      code = work();
    } catch (...) {
    }
    _exit(code);
  }
  std::vector<int> wait() {
    std::vector<int> codes;
    for (pid_t child : children_) {
      int status = 0;
      waitpid(child, &status, 0);
      codes.push_back(WIFEXITED(status) ? WEXITSTATUS(status) : -1);
    }
    children_.clear();
    return codes;
  }
  pid_t last() const { return children_.back(); }

 private:
  std::vector<pid_t> children_;
};
inline int inAnotherProcess(const std::function<int()>& work) {
  Processes one;
  one.start(work);
  return one.wait()[0];
}
