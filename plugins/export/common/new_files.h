// Several files that appear together, when all of them are whole. Until then they lie in a folder of their
// own beside their place, which goes with this object. What a process left there when it died goes with the
// next export into the same folder.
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
  void makeStaging();
  void keepRights(const std::string& name) const;

  std::string folder_, staging_;
  int inUse_ = -1;  // The lock on the staging folder, which ends with the process.
  std::vector<std::string> names_;
};

}  // namespace vr
