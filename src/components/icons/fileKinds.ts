/*
 * Turns a file path into the kind of icon that stands for it, with "generic" for whatever is not
 * recognised. The extensions listed per kind are turned round once at load, so that each lookup
 * reads a single key, and a separate table gives the glyph for each kind.
 */
import { ownValue } from '@/utils/values'

const ExtensionsByKind = {
  python: 'py pyw',
  javascript: 'js mjs cjs jsx',
  typescript: 'ts mts cts tsx',
  json: 'json jsonc jsonl',
  markdown: 'md mdx markdown',
  csv: 'csv tsv',
  excel: 'xls xlsx xlsm xlsb ods',
  parquet: 'parquet pq',
  image: 'png jpg jpeg gif webp svg bmp ico avif',
  text: 'txt log rst',
  shell: 'sh bash zsh fish ksh csh command',
  config: 'yml yaml toml ini cfg conf properties',
  database: 'sql',
  pdf: 'pdf',
  archive: 'zip jar tar gz tgz bz2 xz',
}

type FileKind = keyof typeof ExtensionsByKind | 'generic'

const FileKindByExtension: Readonly<Record<string, FileKind>> = Object.fromEntries(
  Object.entries(ExtensionsByKind).flatMap(([kind, extensions]) =>
    extensions.split(' ').map(extension => [extension, kind as FileKind]),
  ),
)

/**
 * Their only dot comes first, so the extension lookup would turn them away; they are matched whole
 * instead.
 */
const ShellDotfiles = '.bashrc .bash_profile .bash_login .zshrc .zprofile .zlogin .profile .fishrc'.split(' ')

/** The characters of static/fonts/mirt-seti.woff, which holds these and no others. */
export const FileKindGlyphs: Readonly<Record<FileKind, string>> = {
  python: '\uE07B',
  javascript: '\uE051',
  typescript: '\uE099',
  json: '\uE055',
  markdown: '\uE060',
  csv: '\uE01E',
  excel: '\uE0A4',
  parquet: '\uE022',
  database: '\uE022',
  image: '\uE04C',
  text: '\uE023',
  generic: '\uE023',
  shell: '\uE089',
  config: '\uE019',
  pdf: '\uE06D',
  archive: '\uE0A9',
}

export function fileKind(path: string): FileKind {
  const name = (path.split(/[/\\]/).pop() ?? '').toLowerCase()
  if (ShellDotfiles.includes(name)) return 'shell'
  const dot = name.lastIndexOf('.')
  // The last dot counts: "archive.tar.gz" leaves "gz" and so "archive". A dot at index 0, or none
  // (-1), means no extension.
  return (dot > 0 && ownValue(FileKindByExtension, name.slice(dot + 1))) || 'generic'
}
