#pragma once

#include "bitmapzor/image/movie/Movie.h"

/// Reads the first video stream of an AVI file; null when there is none that can be decoded.
std::unique_ptr<CMovieReader> OpenAviReader(CFile& file);
