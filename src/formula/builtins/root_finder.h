// Finds where a function of one number is 0.
#pragma once
#include <optional>

namespace vr {

class FLRootFinder {
 public:
  virtual double Evaluate(double x) const = 0;

  // Widens a bracket around the guess until the function changes its sign in it, then refines.
  std::optional<double> FindRoot(double guess, double tolerance) const;
  // By Ridders' method, between two places at which the function has opposite signs.
  std::optional<double> RefineRoot(double from, double to, double tolerance) const;

 protected:
  ~FLRootFinder() = default;
};

}  // namespace vr
