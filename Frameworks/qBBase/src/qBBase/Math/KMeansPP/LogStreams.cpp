#include "qBBase/Math/KMeansPP/LogStreams.h"

namespace KMeans {

std::vector<std::ostream*> logStreams;
std::vector<std::ostream*> verboseLogStreams;

void AddLogStream(std::ostream& stream, bool verbose) {
  if (verbose) verboseLogStreams.push_back(&stream);
  logStreams.push_back(&stream);
}

void ClearLogStreams() {
  logStreams.clear();
  verboseLogStreams.clear();
}

}  // namespace KMeans
