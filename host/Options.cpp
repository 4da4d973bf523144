#include "host/Options.h"

#include <algorithm>
#include <cctype>
#include <filesystem>

#include "host/ParseNumber.h"
#include "host/UserError.h"

const char* const kHelp =
    R"(Plays a sound file through Tarvo, as if from an old record.

  ./run --editor [IN] [OPTION]...
                             shows the faceplate and plays IN, or a short piece of music, over
                             and over
  ./run IN OUT [OPTION]...   renders the file IN into the file OUT; without settings the record
                             is as good as new
  ./run [OPTION]...          renders the short piece, before and after; without settings of your
                             own, as if from a well-worn record
  ./run --picture FILE.png [OPTION]...
                             draws the faceplate; needs no display

The output has the format and length of the input, unless its name asks for another kind of file.

  --set "NAME=VALUE"         sets a parameter: a number, the name of a choice, or on or off
  --set "NAME=VALUE@SECONDS" sets it when so many seconds of the sound have been played
  --list                     prints every parameter with its range, units and present value
  --load-state FILE          begins with the settings in FILE
  --save-state FILE          writes the settings to FILE
  --scale N                  draws the picture with N pixels for each point, 1 or 2
  --block N                  renders N frames at a time, 1 to 65536 (512 without it)
  --log                      shows what the plug-in tells its host
  --bundle FOLDER            loads the plug-in from another bundle
  --help                     shows this text

With --list or --save-state and no files, nothing is rendered.
)";

namespace {

constexpr unsigned kLargestBlock = 65536;

std::string withoutOuterBlanks(const std::string& text) {
  const size_t first = text.find_first_not_of(' ');
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

ParameterChange parseChange(const std::string& text) {
  const size_t equals = std::min(text.find('='), text.size());
  const std::string name = withoutOuterBlanks(text.substr(0, equals));
  const std::string value = withoutOuterBlanks(text.substr(std::min(equals + 1, text.size())));
  if (name.empty() || value.empty()) {
    throw UserError("--set takes \"NAME=VALUE\" or \"NAME=VALUE@SECONDS\", not \"" + text + "\".");
  }
  const size_t at = value.rfind('@');
  if (at == value.npos) return {name, value, {}};
  const ParameterChange change{name, withoutOuterBlanks(value.substr(0, at)),
                               parseNumber(withoutOuterBlanks(value.substr(at + 1)))};
  if (change.value.empty() || !change.seconds || *change.seconds < 0) {
    throw UserError("\"" + text + "\" needs a value before the \"@\" and the seconds after it.");
  }
  return change;
}

unsigned parseBlockSize(const std::string& text) {
  const std::optional<double> size = parseNumber(text);
  if (!size || *size < 1 || *size > kLargestBlock || *size != static_cast<unsigned>(*size)) {
    throw UserError("--block takes a whole number from 1 to " + std::to_string(kLargestBlock) + ", not \"" +
                    text + "\".");
  }
  return static_cast<unsigned>(*size);
}

double parseScale(const std::string& text) {
  if (text != "1" && text != "2") throw UserError("--scale takes 1 or 2, not \"" + text + "\".");
  return text == "1" ? 1 : 2;
}

bool isPNG(const std::string& path) {
  std::string extension = std::filesystem::path(path).extension().string();
  std::ranges::transform(extension, extension.begin(), [](unsigned char c) { return std::tolower(c); });
  return extension == ".png";
}

}  // namespace

Options parseOptions(const std::vector<std::string>& arguments) {
  Options options;
  std::vector<std::string> files;
  bool onlyFiles = false;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const std::string& argument = arguments[i];
    const auto next = [&]() -> const std::string& {
      if (++i == arguments.size() || arguments[i].empty())
        throw UserError(argument + " needs something after it.");
      return arguments[i];
    };
    if (onlyFiles || !argument.starts_with('-')) {
      files.push_back(argument);
    } else if (argument == "--") {
      onlyFiles = true;
    } else if (argument == "--set") {
      options.changes.push_back(parseChange(next()));
    } else if (argument == "--editor") {
      options.editor = true;
    } else if (argument == "--picture") {
      options.picture = next();
      if (!isPNG(options.picture)) {
        throw UserError("--picture draws a PNG file, so give it a name that ends in .png.");
      }
    } else if (argument == "--scale") {
      options.scale = parseScale(next());
    } else if (argument == "--block") {
      options.blockSize = parseBlockSize(next());
    } else if (argument == "--load-state") {
      options.loadState = next();
    } else if (argument == "--save-state") {
      options.saveState = next();
    } else if (argument == "--bundle") {
      options.bundle = next();
    } else if (argument == "--list") {
      options.list = true;
    } else if (argument == "--log") {
      options.log = true;
    } else if (argument == "--help" || argument == "-h") {
      options.help = true;
    } else {
      throw UserError("There is no option \"" + argument + "\"; --help lists them.");
    }
  }
  if (options.help) return options;
  if (options.editor && !options.picture.empty()) throw UserError("Choose one of --editor and --picture.");
  if (options.editor && files.size() > 1) throw UserError("--editor plays one file.");
  if (!options.picture.empty() && !files.empty()) throw UserError("--picture plays no files.");
  if (options.editor && !files.empty()) options.input = files[0];
  if (options.editor || files.empty()) return options;
  if (files.size() != 2 || files[0].empty() || files[1].empty()) {
    throw UserError("Name two files, the one to read and the one to write; to hear one, add --editor.");
  }
  options.input = files[0];
  options.output = files[1];
  return options;
}
