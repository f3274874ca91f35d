#include <cstdio>

int main() {
    std::fputs("ombrevax: this build has no file formats yet, so it cannot reduce a model.\n", stderr);
    return 1;
}
