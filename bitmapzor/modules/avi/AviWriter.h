#pragma once

#include "bitmapzor/image/movie/Movie.h"

std::span<const MovieCompressor> GetAviCompressors();

/// Writes an AVI file of one video stream; null when the compressor refuses the settings.
std::unique_ptr<CMovieWriter> CreateAviWriter(CFile& file, const MovieSettings& settings);
