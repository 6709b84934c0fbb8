# shellcheck shell=bash
# Shared by ./render and ./test: source it from the root of the tree.

# install_packages LIST...
install_packages() {
  local wanted missing
  wanted=$(sed 's/#.*//' "$@")
  # Names that dpkg knows as installed, taken off the wanted ones.
  missing=$(comm -23 <(tr -s ' \n' '\n' <<<"$wanted" | sed '/^$/d' | sort -u) \
    <(dpkg-query -W -f='${db:Status-Abbrev} ${Package}\n' 2>/dev/null | sed -n 's/^ii *//p' | sort -u))
  [ -z "$missing" ] && return
  echo "Installing: $(tr '\n' ' ' <<<"$missing")"
  local as_root=()
  if [ "$(id -u)" != 0 ]; then as_root=(sudo); fi
  "${as_root[@]}" apt-get update -qq
  # shellcheck disable=SC2086  # one word a package
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing >/dev/null
}

# build FOLDER TARGET... -- OPTION...
build() {
  local folder=$1 targets=()
  shift
  while [ $# -gt 0 ] && [ "$1" != -- ]; do
    targets+=("$1")
    shift
  done
  [ $# -gt 0 ] && shift
  cmake -G Ninja -S . -B "$folder" "$@" >/dev/null
  cmake --build "$folder" --target "${targets[@]}"
}
