/*
 * Reads and writes the parameters of heuristics that are plain rows of numbers, in a segment under
 * the heuristic's own name.
 */
#include "forms/fields/autofill/engine/heuristic.h"

void AFHeuristic::readNumbers(AFInputSegment& segment, std::initializer_list<float*> numbers) const
{
    segment.requireName(getName());
    for (float* number : numbers)
        *number = segment.readFloat();
}

float AFHeuristic::readDamping(AFInputSegment& segment) const
{
    float k = 0;
    readNumbers(segment, {&k});
    // AFConfidence divides by k plus the evidence, which must not be 0.
    if (k <= 0)
        RaiseAutoFillIOFailure();
    return k;
}

void AFHeuristic::writeNumbers(AFOutputSegment& parent, std::initializer_list<float> numbers) const
{
    AFOutputSegment segment = parent.openNamedSegment(getName(), numbers.size());
    for (const float number : numbers)
        segment.writeFloat(number);
    segment.endLine();
}
