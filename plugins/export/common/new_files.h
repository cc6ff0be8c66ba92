// Several files that appear together, when all of them are whole. Until then they lie in a folder of their
// own beside their place, which goes with this object.
#pragma once
#include <string>
#include <vector>

namespace vr {

class NewFiles {
 public:
  explicit NewFiles(const std::string& firstFile);  // in whose folder all will stand
  ~NewFiles();
  NewFiles(const NewFiles&) = delete;

  // Answers the path at which to write it. Throws if a folder or a protected file has its place.
  std::string Add(const std::string& name);
  void Publish();

 private:
  std::string folder_, staging_;
  std::vector<std::string> names_;
};

}  // namespace vr
