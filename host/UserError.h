#pragma once

#include <stdexcept>

/// Something that the user can mend. The text is one whole sentence, shown as it is.
class UserError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};
