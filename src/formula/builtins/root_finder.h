// Finds the rate at which a function is 0. No rate is as low as -1, which would take all in one period.
#pragma once
#include <optional>

namespace vr {

class FLRootFinder {
 public:
  virtual double Evaluate(double rate) const = 0;

  // Goes up and down from the guess until the function changes its sign, then refines.
  std::optional<double> FindRoot(double guess, double tolerance) const;
  // By Ridders' method, between two places at which the function has opposite signs.
  std::optional<double> RefineRoot(double from, double to, double tolerance) const;

 protected:
  ~FLRootFinder() = default;

 private:
  std::optional<double> findRootWithin(double from, double to, double tolerance) const;
};

}  // namespace vr
