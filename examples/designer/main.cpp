// Designs a report:  designer [FILE]
#include "designer/design_window.h"

int main(int argc, char** argv) try {
  if (argc > 2) {
    fputs("usage: designer [FILE]\n", stderr);
    return 2;
  }
  DesignWindow window(argc == 2 ? argv[1] : "");
  // Set before DoModal, because that call runs the window until it closes; true only when no FILE
  // was given.
  window.beginsWithGallery = argc == 1;
  window.DoModal();
} catch (const std::exception& e) {
  fprintf(stderr, "designer: %s\n", e.what());
  return 1;
}
