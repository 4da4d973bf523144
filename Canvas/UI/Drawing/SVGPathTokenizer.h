#pragma once

#include <exception>
#include <string>
#include <string_view>

namespace agg::svg {

/// A fault in an SVG document.
class exception : public std::exception {
 public:
  /// Formats like `printf`; a message of more than 4095 bytes is cut.
  [[gnu::format(printf, 2, 3)]] explicit exception(const char* format, ...);
  const char* what() const noexcept override { return m_message.c_str(); }

 private:
  std::string m_message;
};

/// The number at the start of `text`, behind white space, with a decimal point under every locale. 0 when
/// there is none. Never larger than pictures can sensibly be.
double read_number(std::string_view text);

/// Splits path data and lists of points into commands and numbers.
class path_tokenizer {
 public:
  /// The text must outlive the reading. Null is an empty one.
  void set_path_str(const char* text);

  /// Reads on to the next number, or over a command that has none. False at the end of the text.
  bool next();
  /// Reads a further number for `command`. It is a fault when there is none.
  double next(char command);

  /// 0 before the first one.
  char last_command() const { return m_lastCommand; }
  /// Means nothing behind a command without numbers.
  double last_number() const { return m_lastNumber; }

 private:
  void readNumber();

  const char* m_rest = "";
  double m_lastNumber = 0;
  char m_lastCommand = 0;
};

}  // namespace agg::svg
