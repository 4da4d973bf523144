#pragma once

#include <ostream>
#include <vector>

/// Where the clustering tells of its progress. The streams belong to whoever registers them, and a stream
/// that is registered twice gets every line twice. There is no lock: change the lists only while nothing is
/// being clustered.
namespace KMeans {

/// Get the lines on whole runs.
extern std::vector<std::ostream*> logStreams;
/// Get a line for every iteration.
extern std::vector<std::ostream*> verboseLogStreams;

/// With `verbose`, the stream gets both kinds of lines.
void AddLogStream(std::ostream& stream, bool verbose);
void ClearLogStreams();

}  // namespace KMeans
